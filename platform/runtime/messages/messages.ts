/*
 * Routes what pages say to handlers registered by channel. `take` serves sends and invokes,
 * `callSync` the synchronous calls; both wait first while the page is held back, then ask the
 * guard, which internal channels skip. A refused send is dropped without a word, while a refused
 * or failing call is answered with an error text.
 */
import { errorText } from '#constant/errorText'
import { type FromPage, type Answer, internal } from '#runtime/messages/messageForm'
import type { Handler, Ipc, Page } from '#runtime/types'

type Listener = (from: Page, ...args: never[]) => void
type Message = Extract<FromPage, { type: 'send' | 'invoke' }>
type Guard = (from: Page, channel: string, args: readonly unknown[]) => boolean

const refused = (channel: string) => new Error(`this page may not use '${channel}'`)

/** Hands the pages' messages to the shell's handlers. */
export class Messages implements Ipc {
  readonly #invokes = new Map<string, Handler>()
  readonly #syncs = new Map<string, Handler>()
  readonly #listeners = new Map<string, Set<Listener>>()
  readonly #held = new WeakMap<Page, Promise<unknown>>()
  #mayPass: Guard = () => true

  handle(channel: string, handler: Handler | undefined) {
    if (handler) this.#invokes.set(channel, handler)
    else this.#invokes.delete(channel)
  }

  handleSync(channel: string, handler: Handler | undefined) {
    if (handler) this.#syncs.set(channel, handler)
    else this.#syncs.delete(channel)
  }

  on(channel: string, listener: Listener) {
    // Being a set, it calls a listener that was added twice only once, and the first returned
    // function to run removes it.
    const known = this.#listeners.get(channel) ?? new Set()
    this.#listeners.set(channel, known.add(listener))
    return () => void known.delete(listener)
  }

  guard(mayPass: Guard) {
    this.#mayPass = mayPass
  }

  /** What the page says meanwhile is heard afterwards, in its order. */
  holdBack(page: Page, until: Promise<unknown>) {
    const release = () => this.#held.delete(page)
    // `release` serves both outcomes, so a failed `until` frees the page too. What waits on the
    // stored promise runs after the entry has been deleted.
    this.#held.set(page, until.then(release, release))
  }

  /** Answers invokes through `reply`. */
  take(from: Page, message: Message, reply: (id: number, answer: Answer) => void): void {
    const held = this.#held.get(from)
    // Callbacks of one promise run in the order in which they were added, and `callSync` waits on
    // the same one; that keeps sends and synchronous calls in line.
    if (held) return void held.then(() => this.take(from, message, reply))
    const { channel, args } = message
    if (message.type === 'invoke') {
      this.#call(this.#invokes, from, channel, args).then(answer => reply(message.id, answer))
      return
    }
    if (!channel.startsWith(internal) && !this.#mayPass(from, channel, args)) return
    for (const listener of this.#listeners.get(channel) ?? []) listener(from, ...(args as never[]))
  }

  async callSync(from: Page, channel: string, args: unknown[]) {
    // Without a hold nothing is awaited here, so the handler starts before the caller goes on to a
    // later message.
    if (this.#held.has(from)) await this.#held.get(from)
    return this.#call(this.#syncs, from, channel, args)
  }

  /** The handler runs before this returns, so that messages are handled in the order of their coming. */
  async #call(handlers: Map<string, Handler>, from: Page, channel: string, args: unknown[]): Promise<Answer> {
    try {
      if (!channel.startsWith(internal) && !this.#mayPass(from, channel, args)) throw refused(channel)
      const handler = handlers.get(channel)
      if (!handler) throw new Error(`nothing answers '${channel}'`)
      // Without this `await`, a handler's rejected promise would get past the `catch`.
      return { result: await handler(from, ...(args as never[])) }
    } catch (error) {
      return { error: errorText(error) }
    }
  }
}
