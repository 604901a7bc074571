/**
 * A web page's own code and the client's run in two worlds: they share the document and no object, so that nothing the
 * page replaces reaches the client's code. What one side hands over the other gets as a copy. Functions stay where they
 * are and are called across; members with a getter stay live. Runs on both sides.
 */
type Crossed =
  | { value: unknown }
  | { call: number }
  | { later: number }
  | { list: Crossed[] }
  | { record: { name: string; member: Crossed; isLive: boolean }[] }
  | { error: { name: string; message: string } }

type Message =
  | { type: 'call'; id: number; args: Crossed }
  /** To the call that is running. */
  | { type: 'answer'; hasFailed: boolean; result: Crossed }
  | { type: 'settle'; id: number; hasFailed: boolean; result: Crossed }

type Anything = (...args: unknown[]) => unknown
type Settling = { done(value: unknown): void; fail(reason: unknown): void }

/** The browser copies them by itself. */
const copied = [Date, ArrayBuffer, Blob]
const isCopied = (value: object) => ArrayBuffer.isView(value) || copied.some(kind => value instanceof kind)

/** Tells the client's world where both meet. Heard once, before any code of the page. */
const meeting = 'runtime:meeting'
const sides = { page: 'toPage', client: 'toClient' }

export class Crossing {
  /** By their numbers. The other side may name anything: a list would know its own methods by their names. */
  readonly #functions = new Map<number, Anything>()
  readonly #awaited = new Map<number, Settling>()
  readonly #post: (message: Message) => void
  #answer: Message & { type: 'answer' } = { type: 'answer', hasFailed: false, result: { value: undefined } }
  #lastPromise = 0

  /** `first` is what the other side gets from `begin`. */
  private constructor(place: EventTarget, side: keyof typeof sides, first: object) {
    this.#functions.set(0, () => first)
    // The page may replace the browser's functions later.
    const [dispatch, Post] = [place.dispatchEvent.bind(place), CustomEvent]
    const to = side === 'page' ? sides.client : sides.page
    this.#post = detail => void dispatch(new Post(to, { detail }))
    place.addEventListener(sides[side], event => this.#take((event as CustomEvent<Message>).detail))
  }

  /** In the world of the page's code. */
  static ofPage(first: object) {
    const place = new EventTarget()
    const crossing = new Crossing(place, 'page', first)
    dispatchEvent(new MouseEvent(meeting, { relatedTarget: place }))
    return crossing
  }

  /** In the client's, which is there first. */
  static ofClient<Page>(meet: (page: Page) => void) {
    const take = ({ relatedTarget }: Event & { relatedTarget?: EventTarget | null }) => {
      if (relatedTarget) meet(new Crossing(relatedTarget, 'client', {}).#call(0, []) as Page)
    }
    addEventListener(meeting, take, { once: true })
  }

  #take(message: Message) {
    if (message.type === 'answer') this.#answer = message
    else if (message.type === 'settle') {
      const { done, fail } = this.#awaited.get(message.id)!
      this.#awaited.delete(message.id)
      ;(message.hasFailed ? fail : done)(this.#read(message.result))
    } else this.#run(message.id, this.#read(message.args) as unknown[])
  }

  #run(id: number, args: unknown[]) {
    const answer = (result: unknown, hasFailed = false) =>
      this.#post({ type: 'answer', hasFailed, result: this.#write(result) })
    try {
      answer(this.#functions.get(id)!(...args))
    } catch (error) {
      answer(error, true)
    }
  }

  #call(id: number, args: unknown[]) {
    this.#post({ type: 'call', id, args: this.#write(args) })
    const { hasFailed, result } = this.#answer
    if (hasFailed) throw this.#read(result)
    return this.#read(result)
  }

  #write(value: unknown): Crossed {
    if (typeof value === 'function') {
      const call = this.#functions.size
      this.#functions.set(call, value as Anything)
      return { call }
    }
    if (typeof value === 'symbol') return { value: undefined }
    if (typeof value !== 'object' || value === null || isCopied(value)) return { value }
    if (value instanceof Promise) return { later: this.#follow(value) }
    if (value instanceof Error) return { error: { name: value.name, message: value.message } }
    if (Array.isArray(value)) return { list: value.map(item => this.#write(item)) }
    // Elements hang together with their whole document; a copy of one is never meant.
    if ('nodeType' in value && 'ownerDocument' in value) return { value: undefined }
    if ('toJSON' in value && typeof value.toJSON === 'function') return this.#write(value.toJSON())
    const members = Object.keys(value).map(name => {
      const get = Object.getOwnPropertyDescriptor(value, name)?.get
      const member = this.#write(get ? get.bind(value) : (value as Record<string, unknown>)[name])
      return { name, member, isLive: get !== undefined }
    })
    return { record: members }
  }

  #follow(promise: Promise<unknown>) {
    const id = ++this.#lastPromise
    const settle = (hasFailed: boolean) => (result: unknown) =>
      this.#post({ type: 'settle', id, hasFailed, result: this.#write(result) })
    promise.then(settle(false), settle(true))
    return id
  }

  #read(crossed: Crossed): unknown {
    if ('value' in crossed) return crossed.value
    if ('call' in crossed) return (...args: unknown[]) => this.#call(crossed.call, args)
    if ('later' in crossed) {
      return new Promise((done, fail) => this.#awaited.set(crossed.later, { done, fail }))
    }
    if ('list' in crossed) return crossed.list.map(item => this.#read(item))
    if ('error' in crossed) {
      const { name, message } = crossed.error
      return Object.assign(new Error(message), { name })
    }
    const record = {}
    for (const { name, member, isLive } of crossed.record) {
      const value = this.#read(member)
      const content = isLive ? { get: value as () => unknown } : { value, writable: true }
      Object.defineProperty(record, name, { ...content, enumerable: true, configurable: true })
    }
    return record
  }
}
