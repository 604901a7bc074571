import type { Readable, Writable } from 'node:stream'
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.js'
import { decode, encode, lengthOfFirst } from '#runtime/browser/cbor'
import { Emitter } from '#runtime/emitter'

export type Commands = ProtocolMapping.Commands
export type ProtocolEvents = ProtocolMapping.Events
type Params<Method extends keyof Commands> = Commands[Method]['paramsType'][0]
type Result<Method extends keyof Commands> = Commands[Method]['returnType']

interface Message {
  id?: number
  method?: string
  params?: unknown
  result?: unknown
  error?: { message: string }
  sessionId?: string
}

export class ProtocolError extends Error {
  override name = 'ProtocolError'
}

/** For a parameter that the protocol's types give as base 64. The browser takes the bytes themselves too. */
export const binary = (body: string | Uint8Array) =>
  (typeof body === 'string' ? Buffer.from(body) : body) as unknown as string

/** The browser's debugging protocol over its pipe. */
export class Connection {
  readonly #waiting = new Map<
    number,
    { method: string; done: (result: never) => void; fail: (error: Error) => void }
  >()
  readonly #channels = new Map<string, Channel>()
  /** Of a message that has not come whole yet, and how many of its bytes are missing at least. */
  #parts: Buffer[] = []
  #missing = 0
  readonly #output: Writable
  #lastId = 0
  #closed = false
  /** Commands and events of the browser itself. */
  readonly browser = new Channel(this, '')

  constructor(output: Writable, input: Readable) {
    this.#output = output
    this.#channels.set('', this.browser)
    input.on('data', (chunk: Buffer) => this.#read(chunk))
    input.on('close', () => this.close())
    // A browser that has died is told by the end of its output; a late write must not end the shell.
    output.on('error', () => this.close())
    input.on('error', () => this.close())
  }

  get closed() {
    return this.#closed
  }

  /** The channel of an attached target. */
  channel(sessionId: string) {
    const known = this.#channels.get(sessionId)
    if (known) return known
    const channel = new Channel(this, sessionId)
    this.#channels.set(sessionId, channel)
    return channel
  }

  forget(sessionId: string) {
    this.#channels.delete(sessionId)
  }

  send<Method extends keyof Commands>(method: Method, params: Params<Method>, sessionId: string) {
    return new Promise<Result<Method>>((done, fail) => {
      if (this.#closed) return fail(new ProtocolError(`${method}: the browser is gone`))
      const id = ++this.#lastId
      this.#waiting.set(id, { method, done, fail })
      this.#output.write(encode({ id, method, params, sessionId: sessionId || undefined }))
    })
  }

  close() {
    if (this.#closed) return
    this.#closed = true
    for (const { method, fail } of this.#waiting.values())
      fail(new ProtocolError(`${method}: the browser is gone`))
    this.#waiting.clear()
  }

  #read(chunk: Buffer) {
    this.#parts.push(chunk)
    this.#missing -= chunk.length
    if (this.#missing > 0) return
    let rest = this.#parts.length > 1 ? Buffer.concat(this.#parts) : chunk
    while (lengthOfFirst(rest) <= rest.length) {
      this.#take(decode(rest) as Message)
      rest = rest.subarray(lengthOfFirst(rest))
    }
    this.#parts = rest.length ? [rest] : []
    this.#missing = lengthOfFirst(rest) - rest.length
  }

  #take({ id, method, params, result, error, sessionId = '' }: Message) {
    if (id === undefined) {
      const [event, told] = [method as keyof ProtocolEvents, [params] as ProtocolEvents[keyof ProtocolEvents]]
      return this.#channels.get(sessionId)?.emit(event, ...told)
    }
    const waiting = this.#waiting.get(id)
    if (!waiting) return
    this.#waiting.delete(id)
    if (error) waiting.fail(new ProtocolError(`${waiting.method}: ${error.message}`))
    else waiting.done(result as never)
  }
}

/** Commands to one target, and its events. */
export class Channel extends Emitter<{ [Name in keyof ProtocolEvents]: ProtocolEvents[Name] }> {
  constructor(
    readonly connection: Connection,
    readonly sessionId: string,
  ) {
    super()
  }

  send<Method extends keyof Commands>(method: Method, params?: Params<Method>) {
    return this.connection.send(method, params ?? {}, this.sessionId)
  }

  /** For commands whose target may be closing: nobody waits for the answer. */
  tellBrowser<Method extends keyof Commands>(method: Method, params?: Params<Method>) {
    this.send(method, params).catch(() => {})
  }
}
