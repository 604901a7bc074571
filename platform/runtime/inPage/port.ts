import {
  type Answer,
  type FromPage,
  type SyncCall,
  type ToPage,
  syncAddress,
} from '#runtime/messages/messageForm'
import { createJoiner, cut } from '#runtime/messages/pieces'
import { read, write } from '#runtime/messages/plainData'

type Listener = (...args: unknown[]) => void
export type Tasks = Record<string, (...args: never[]) => unknown>

/** The page's end of the line to the shell. */
export class Port {
  readonly #listeners = new Map<string, Set<Listener>>()
  readonly #calls = new Map<number, { done: (result: unknown) => void; fail: (error: Error) => void }>()
  readonly #tasks: Tasks = {}
  readonly #join = createJoiner()
  #sent = 0
  #lastCall = 0

  constructor(
    private readonly sendText: (text: string) => void,
    /** Answers false when the message does not go. */
    private readonly pace = (_length: number, go: () => void): boolean => (go(), true),
  ) {}

  #post(message: FromPage) {
    const text = write(message)
    const go = () => this.#sendPieces(cut(text))
    // the shell waits for what it has asked
    if (message.type === 'answer') go()
    else if (!this.pace(text.length, go)) throw new Error('the page says too much at once')
  }

  #sendPieces(pieces: string[]) {
    this.#sent += pieces.length
    for (const piece of pieces) this.sendText(piece)
  }

  receive = (piece: string) => {
    const text = this.#join(piece)
    if (text === undefined) return
    const message = read(text) as ToPage
    if (message.type === 'message') this.#hear(message.channel, message.args)
    else if (message.type === 'ask') void this.#do(message.id, message.task, message.args)
    else this.#settle(message.id, message)
  }

  #hear(channel: string, args: unknown[]) {
    for (const listener of this.#listeners.get(channel) ?? []) {
      try {
        listener(...args)
      } catch (error) {
        reportError(error)
      }
    }
  }

  async #do(id: number, task: string, args: unknown[]) {
    const answer: Answer = {}
    try {
      const run = this.#tasks[task]
      if (!run) throw new Error(`no such task here: ${task}`)
      answer.result = await run(...(args as never[]))
    } catch (error) {
      answer.error = String(error)
    }
    this.#post({ type: 'answer', id, ...answer })
  }

  #settle(id: number, { result, error }: Answer) {
    const call = this.#calls.get(id)
    this.#calls.delete(id)
    if (error === undefined) call?.done(result)
    else call?.fail(new Error(error))
  }

  /** Before this, the shell keeps its messages back. */
  open() {
    this.#post({ type: 'hello' })
  }

  /** What the shell may ask for. */
  offer(tasks: Tasks) {
    Object.assign(this.#tasks, tasks)
  }

  invoke = (channel: string, ...args: unknown[]) =>
    new Promise<unknown>((done, fail) => {
      const id = ++this.#lastCall
      this.#post({ type: 'invoke', id, channel, args })
      this.#calls.set(id, { done, fail })
    })

  send = (channel: string, ...args: unknown[]) => this.#post({ type: 'send', channel, args })

  sendSync = (channel: string, ...args: unknown[]) => {
    const pieces = cut(write({ channel, args } satisfies SyncCall))
    const last = pieces.pop()
    this.#sendPieces(pieces)
    const request = new XMLHttpRequest()
    request.open('POST', syncAddress, false)
    request.send(`${this.#sent} ${last}`)
    const { result, error } = read(request.responseText) as Answer
    if (error !== undefined) throw new Error(error)
    return result
  }

  on = (channel: string, listener: Listener) => {
    const known = this.#listeners.get(channel) ?? new Set()
    this.#listeners.set(channel, known.add(listener))
    return () => void known.delete(listener)
  }
}
