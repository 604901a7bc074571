import { spawn } from 'node:child_process'
import type { Readable, Writable } from 'node:stream'
import type { HostCalls, HostEvents } from '#runtime/desktop/host/protocol'
import type { runTool } from '#runtime/desktop/runTool'
import { Emitter } from '#runtime/emitter'

/** A running host: one line of JSON for each request, answer and event. */
export interface HostLink {
  requests: Writable
  answers: Readable
  end(): void
}

type Request<Name extends keyof HostCalls> = HostCalls[Name][0] extends void
  ? []
  : [request: HostCalls[Name][0]]
/** What a test puts in place of the system. */
export interface SystemParts {
  start?: () => HostLink
  run?: typeof runTool
}

interface Waiting {
  done(result: unknown): void
  failed(error: Error): void
}
type Message = { id: number; result?: unknown; error?: string } | { event: keyof HostEvents; data?: unknown }

/** A host that ends by itself is started again after a moment, and later each time. */
const firstPause = 1000
const longestPause = 60_000

/** The one process that speaks with the desktop for the client, where Node cannot. */
export class Host extends Emitter<HostEvents> {
  #link: HostLink | undefined
  #lastId = 0
  #pause = firstPause
  #closed = false
  #restart: NodeJS.Timeout | undefined
  readonly #waiting = new Map<number, Waiting>()
  readonly #kept = new Set<() => unknown>()

  constructor(private readonly start: () => HostLink) {
    super()
    this.#open()
  }

  #open() {
    const link = this.start()
    this.#link = link
    let rest = ''
    link.answers.setEncoding('utf8')
    link.answers.on('data', (text: string) => {
      // Pictures come in many pieces: only their last one is worth a look at the whole.
      if (!text.includes('\n')) return void (rest += text)
      const lines = (rest + text).split('\n')
      rest = lines.pop()!
      for (const line of lines) if (line.trim()) this.#hear(line)
    })
    link.answers.once('close', () => this.#ended(link))
    link.requests.on('error', () => {})
  }

  #hear(line: string) {
    let message: Message
    try {
      message = JSON.parse(line) as Message
    } catch {
      return process.emitWarning(`the desktop's host says: ${line.slice(0, 200)}`)
    }
    this.#pause = firstPause
    if ('event' in message) {
      const data = message.data === undefined || message.data === null ? [] : [message.data]
      return this.emit(message.event, ...(data as never))
    }
    const waiting = this.#waiting.get(message.id)
    this.#waiting.delete(message.id)
    if (message.error === undefined) waiting?.done(message.result ?? undefined)
    else waiting?.failed(new Error(message.error))
  }

  #ended(link: HostLink) {
    if (this.#link !== link) return
    this.#link = undefined
    for (const { failed } of this.#waiting.values()) failed(new Error('the desktop’s host has ended'))
    this.#waiting.clear()
    if (this.#closed) return
    this.#restart = setTimeout(() => {
      this.#open()
      for (const restore of this.#kept) restore()
    }, this.#pause)
    this.#restart.unref()
    this.#pause = Math.min(2 * this.#pause, longestPause)
  }

  call<Name extends keyof HostCalls>(name: Name, ...[request]: Request<Name>): Promise<HostCalls[Name][1]> {
    const link = this.#link
    if (!link) return Promise.reject(new Error('the desktop’s host is not there'))
    const id = ++this.#lastId
    return new Promise((done, failed) => {
      this.#waiting.set(id, { done: done as Waiting['done'], failed })
      link.requests.write(`${JSON.stringify({ id, call: name, request: request ?? {} })}\n`)
    })
  }

  /** For what nobody waits for. */
  tell<Name extends keyof HostCalls>(name: Name, ...request: Request<Name>) {
    this.call(name, ...request).catch((error: Error) => this.#closed || process.emitWarning(error))
  }

  /** What a new host must be told again. Answers the function that ends it. */
  keep(restore: () => unknown) {
    this.#kept.add(restore)
    return () => void this.#kept.delete(restore)
  }

  close() {
    this.#closed = true
    clearTimeout(this.#restart)
    this.#link?.end()
  }
}

/** `preface` goes to the program before the first request. */
export function startHost(program: string, args: readonly string[], preface = ''): HostLink {
  const child = spawn(program, [...args], { stdio: ['pipe', 'pipe', 'pipe'], windowsHide: true })
  child.on('error', error => process.emitWarning(error))
  child.stderr.on('data', (text: Buffer) => process.emitWarning(`${program}: ${text.toString().trim()}`))
  if (preface) child.stdin.write(preface)
  return {
    requests: child.stdin,
    answers: child.stdout,
    // It ends with its input; icons go with it.
    end: () => void child.stdin.end(),
  }
}
