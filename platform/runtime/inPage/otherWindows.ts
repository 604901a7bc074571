import type { Handed, WindowChange, WindowUse } from '#runtime/messages/messageForm'

/** The client's way to windows of other pages, by the numbers of these pages. */
export interface WindowDesk {
  use(page: number, use: WindowUse): Handed
  lead(page: number, address: string): void
}

/** What every page may do with a window that it knows. */
export interface WindowCalls {
  close(): void
  focus(): void
  postMessage(data: unknown, target?: unknown): void
}

/** Frames have an `Object` of their own. */
function isPlain(value: object) {
  const prototype = Object.getPrototypeOf(value) as object | null
  return Array.isArray(value) || !prototype || !Object.getPrototypeOf(prototype)
}
/** Nothing that is meant for another page is nested deeper. */
const deepest = 10

const refuse = () => new DOMException('Blocked a page from accessing a cross-origin window.', 'SecurityError')

/** Of a window that shows another page. */
export function createLocation(
  address: () => string,
  lead: (address: string) => void,
  reload = () => {},
): Location {
  const goTo = (to: unknown) => lead(new URL(String(to), document.baseURI).href)
  const members: Record<string, unknown> = { assign: goTo, replace: goTo, reload, toString: address }
  return new Proxy(members as unknown as Location, {
    get(_, name) {
      if (typeof name === 'symbol') return name === Symbol.toPrimitive ? address : undefined
      return members[name] ?? Reflect.get(new URL(address()), name)
    },
    set(_, name, value) {
      if (name === 'href') goTo(value)
      else {
        const url = new URL(address())
        Reflect.set(url, name, value)
        lead(url.href)
      }
      return true
    },
  })
}

/**
 * Each page lives in a process of its own, and the browser knows nothing of who has opened whom. So a page works on the
 * window of another one through the shell: each step is done over there while this page waits, as pages expect it.
 */
export class OtherWindows {
  /** What other pages may work on here. A later document of this page knows none of the numbers. */
  readonly #lent = new Map<number, unknown>([[0, window]])
  readonly #numbers = new Map<unknown, number>([[window, 0]])
  #last = Math.floor(Math.random() * 1e15)
  /** Stand-ins here, by page and number over there. */
  readonly #borrowed = new Map<string, object>()
  readonly #origins = new WeakMap<object, { page: number; number: number }>()
  readonly #views: { page: () => number | undefined; view: object; from: Window; loaded?: () => void }[] = []

  constructor(
    private readonly desk: WindowDesk,
    private readonly callsOf: (page: number) => WindowCalls,
  ) {}

  /** `isCopy`: the other page waits for this one's answer, and cannot be asked what is in it. */
  #hand(value: unknown, page: number, isCopy = false, depth = 0): Handed {
    if (typeof value === 'symbol' || depth > deepest) return { value: undefined }
    if (value === null || !['object', 'function'].includes(typeof value)) return { value }
    const origin = this.#origins.get(value as object)
    if (origin?.page === page) return { yours: origin.number }
    if (value instanceof Date) return { value }
    if (isCopy && typeof value === 'object' && isPlain(value)) {
      const members = Object.entries(value).map(([name, member]): [string, Handed] => [
        name,
        this.#hand(member, page, true, depth + 1),
      ])
      return { members, isList: Array.isArray(value) }
    }
    const number = this.#numbers.get(value) ?? ++this.#last
    this.#lent.set(number, value)
    this.#numbers.set(value, number)
    return {
      lent: number,
      kind: typeof value === 'function' ? 'function' : Array.isArray(value) ? 'list' : 'object',
    }
  }

  #take(handed: Handed, page: number): unknown {
    if ('error' in handed) throw handed.error === 'foreign' ? refuse() : new Error(handed.error)
    if ('yours' in handed) return this.#lent.get(handed.yours)
    if ('members' in handed) {
      const copy = handed.isList ? [] : {}
      for (const [name, member] of handed.members) Reflect.set(copy, name, this.#take(member, page))
      return copy
    }
    if (!('lent' in handed)) return handed.value
    const key = `${page} ${handed.lent}`
    const known = this.#borrowed.get(key) ?? this.#standIn(page, handed.lent, handed.kind)
    this.#borrowed.set(key, known)
    return known
  }

  #use(page: number, use: Omit<WindowUse, 'args'>, ...args: unknown[]) {
    const handed = args.map(value => this.#hand(value, page, true))
    return this.#take(this.desk.use(page, { ...use, args: handed }), page)
  }

  #standIn(page: number, of: number, kind: 'object' | 'function' | 'list') {
    const target = { object: {}, function() {}, list: [] }[kind]
    const use = (how: WindowUse['how'], name?: string, ...args: unknown[]) =>
      this.#use(page, { of, how, name }, ...args)
    const standIn: object = new Proxy(target, {
      get(_, name) {
        if (name === Symbol.iterator) return Array.prototype[Symbol.iterator]
        return typeof name === 'symbol' ? undefined : use('get', name)
      },
      set: (_, name, value) => (use('set', String(name), value), true),
      has: (_, name) => typeof name === 'string' && Boolean(use('has', name)),
      deleteProperty: (_, name) => Boolean(use('remove', String(name))),
      apply: (_, self, args) => {
        // the browser's own functions of a window take no stand-in for it
        const isWindow = this.#views.some(known => known.view === self && known.page() === page)
        return use('call', undefined, isWindow ? undefined : self, ...(args as unknown[]))
      },
      construct: (_, args) => use('make', undefined, ...(args as unknown[])) as object,
      ownKeys: () => (kind === 'function' ? Reflect.ownKeys(target) : (use('names') as string[])),
      getOwnPropertyDescriptor(_, name) {
        const own = Reflect.getOwnPropertyDescriptor(target, name)
        if (own || typeof name === 'symbol' || !use('has', name)) return own
        return { value: use('get', name), writable: true, enumerable: true, configurable: true }
      },
    })
    this.#origins.set(standIn, { page, number: of })
    return standIn
  }

  /** Another page works on this one, of whose origin it is. */
  answer(page: number, { of, how, name = '', args }: WindowUse): Handed {
    try {
      if (!this.#lent.has(of)) throw new Error('the document is gone')
      const thing = (of ? this.#lent.get(of) : this.#knowing(page)) as Record<string, unknown>
      const [first, ...more] = args.map(handed => this.#take(handed, page))
      const result = {
        get: () => thing[name],
        set: () => void (thing[name] = first),
        has: () => name in thing,
        remove: () => Reflect.deleteProperty(thing, name),
        names: () => Object.getOwnPropertyNames(thing),
        call: () => Reflect.apply(thing as never, first, more) as unknown,
        make: () => Reflect.construct(thing as never, [first, ...more]) as unknown,
      }[how]()
      return this.#hand(result, page, how === 'names')
    } catch (error) {
      return { error: String(error) }
    }
  }

  /** What the shell has told last of the windows that this page knows, by the numbers of their pages. */
  readonly #states = new Map<number, WindowChange>()
  changed(page: number, change: WindowChange) {
    this.#states.set(page, change)
    if (change === 'loaded') this.#find(page)?.loaded?.()
    if (change === 'closed' && window.opener && window.opener === this.#find(page)?.view) window.opener = null
  }
  isClosed(page = 0) {
    return this.#states.get(page) === 'closed'
  }
  /** Whether the window has had a page of its own. */
  hasShown(page = 0) {
    return this.#states.has(page)
  }

  addressOf(page: number) {
    return (this.get(page, 'location') as Location).href
  }

  /** A member of the other page's window. */
  get(page: number, name: string): unknown {
    return this.#use(page, { of: 0, how: 'get', name })
  }
  set(page: number, name: string, value: unknown) {
    this.#use(page, { of: 0, how: 'set', name }, value)
  }

  /** Of a page that this one has not opened, or not since it was loaded. */
  windowAt(page: number): Window {
    const { close, focus, postMessage } = this.callsOf(page)
    const location = createLocation(
      () => this.addressOf(page),
      address => this.desk.lead(page, address),
      () => (this.get(page, 'location') as Location).reload(),
    )
    const members: Record<string, unknown> = { close, focus, postMessage, location, blur() {} }
    const view: object = new Proxy(members, {
      get: (_, name) => {
        if (typeof name === 'symbol') return undefined
        if (name === 'closed') return this.isClosed(page)
        if (['window', 'self', 'frames'].includes(name)) return view
        return members[name] ?? this.get(page, name)
      },
      set: (_, name, value) => {
        if (name === 'location') location.href = value as string
        else this.set(page, String(name), value)
        return true
      },
      has: (_, name) => typeof name === 'string' && this.get(page, name) !== undefined,
    })
    this.#origins.set(view, { page, number: 0 })
    this.know(() => page, view)
    return view as Window
  }

  /** `from`: the window whose code knows the other one. It may be a frame of this page. */
  know(page: () => number | undefined, view: object, from: Window = window, loaded?: () => void) {
    this.#views.push({ page, view, from, loaded })
  }
  #find(page: number) {
    return this.#views.find(known => known.page() === page)
  }
  #knowing(page: number) {
    return this.#find(page)?.from ?? window
  }

  /** Messages of another page say from which window they come, and go to the one that knows it. */
  nameSources() {
    const name = (event: MessageEvent<unknown>) => {
      const page = Number(event.lastEventId)
      if (!page) return
      const { from, view } = this.#find(page) ?? { from: window, view: this.windowAt(page) }
      const { data, origin } = event
      const told = from === window ? event : new MessageEvent('message', { data, origin })
      Object.defineProperty(told, 'source', { value: view })
      if (told === event) return
      event.stopImmediatePropagation()
      from.dispatchEvent(told)
    }
    addEventListener('message', name, true)
  }
}
