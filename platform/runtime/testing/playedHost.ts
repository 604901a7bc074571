import type { HostLink } from '#runtime/desktop/host/host'
import { type HostAnswers, hostHere } from '#runtime/desktop/host/hostHere'
import type { CopiedContent, HostEvents, TrayLook } from '#runtime/desktop/host/protocol'
import { createUsageSampler } from '#runtime/desktop/processUsage'
import type { Point } from '#runtime/types'

/** The host of a system that is not here, played by a test over the same lines. */
export class PlayedHost {
  readonly trays = new Map<number, TrayLook>()
  readonly notices: { id: number; title: string; body: string }[] = []
  readonly keys = new Map<number, { modifiers: number; code: number }>()
  readonly registry = new Map<string, string>()
  cursor: Point = { x: 0, y: 0 }
  #copied: CopiedContent = {}
  #link: ReturnType<typeof hostHere> | undefined

  constructor(private readonly answers: HostAnswers) {}

  readonly #answers: HostAnswers = {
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

  readonly start = (): HostLink => (this.#link = hostHere({ ...this.#answers, ...this.answers }))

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
