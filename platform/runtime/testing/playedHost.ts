import { PassThrough } from 'node:stream'
import type { HostLink } from '#runtime/desktop/host/host'
import type { CopiedContent, HostCalls, HostEvents, TrayLook } from '#runtime/desktop/host/protocol'
import { createUsageSampler } from '#runtime/desktop/processUsage'
import type { Point } from '#runtime/types'

type Answers = { [Name in keyof HostCalls]?: (request: HostCalls[Name][0]) => unknown }
interface Request {
  id: number
  call: keyof HostCalls
  request: never
}

/** The host of a system that is not here, played by a test over the same lines. */
export class PlayedHost {
  readonly trays = new Map<number, TrayLook>()
  readonly notices: { id: number; title: string; body: string }[] = []
  readonly keys = new Map<number, { modifiers: number; code: number }>()
  readonly registry = new Map<string, string>()
  cursor: Point = { x: 0, y: 0 }
  #copied: CopiedContent = {}
  #link: { requests: PassThrough; answers: PassThrough } | undefined

  constructor(private readonly answers: Answers) {}

  readonly #answers: Answers = {
    cursor: () => this.cursor,
    setTray: ({ id, ...look }) => void this.trays.set(id, { ...this.trays.get(id), ...look }),
    removeTray: ({ id }) => void this.trays.delete(id),
    showNotice: notice => void this.notices.push(notice),
    closeNotice: ({ id }) => this.tell('notice', { id, what: 'closed' }),
    readClipboard: ({ form }) => this.#copied[form] ?? null,
    writeClipboard: content => void (this.#copied = content),
    registerKey: ({ id, ...key }) => this.keys.set(id, key) && true,
    unregisterKey: ({ id }) => void this.keys.delete(id),
    idleTime: () => 3,
    isOnBattery: () => false,
    folders: () => ({ downloads: 'D:\\下载', desktop: '', documents: '' }),
    // Whatever guards the key changes its bytes.
    protect: ({ data }) => Buffer.from(`guarded ${data}`).toString('base64'),
    unprotect: ({ data }) => Buffer.from(data, 'base64').toString().slice('guarded '.length),
    readRegistry: ({ key, name }) => this.registry.get(`${key}\\${name}`) ?? null,
    writeRegistry: ({ key, name, value }) =>
      value === undefined
        ? void this.registry.delete(`${key}\\${name}`)
        : void this.registry.set(`${key}\\${name}`, value),
    usage: ({ pids }) => createUsageSampler()(pids),
  }

  readonly start = (): HostLink => {
    const link = { requests: new PassThrough(), answers: new PassThrough() }
    this.#link = link
    link.requests.on('data', (lines: Buffer) => {
      for (const line of lines.toString().trim().split('\n')) {
        void this.#answer(JSON.parse(line) as Request).then(answer => this.say(JSON.stringify(answer)))
      }
    })
    return { ...link, end: () => this.end() }
  }

  async #answer({ id, call, request }: Request) {
    const answer = (this.answers[call] ?? this.#answers[call]) as ((request: never) => unknown) | undefined
    if (!answer) return { id, error: `the host knows no ${call}` }
    try {
      return { id, result: (await answer(request)) ?? null }
    } catch (error) {
      return { id, error: (error as Error).message }
    }
  }

  say(line: string) {
    this.#link?.answers.write(`${line}\n`)
  }
  tell<Name extends keyof HostEvents>(event: Name, data?: HostEvents[Name][0]) {
    this.say(JSON.stringify({ event, data }))
  }
  /** As when its process ends. */
  end() {
    this.#link?.answers.destroy()
  }
}
