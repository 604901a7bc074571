import type { Channel } from '#runtime/browser/connection'
import { lineNames } from '#runtime/preload'
import { type FromPage, type SyncAnswer, type ToPage, syncAddress } from '#runtime/messageForm'
import type { Messages } from '#runtime/messages'
import type { ShownPage } from '#runtime/page'
import type { Page } from '#runtime/types'
import { read, write } from '#runtime/plainData'

/** A document's line to the shell, from its making to the next document of the same frame. */
interface Line {
  readonly contextId: number
  readonly page: ShownPage
  received: number
  /** Synchronous calls that have overtaken messages sent before them. */
  waiting: { count: number; go: () => void }[]
}

/**
 * The documents of one renderer connection. Most hold one page; a window's also holds the frames of own views.
 * Who speaks is taken from the browser's word about the frame, never from the message.
 */
export class Frames {
  readonly #pages = new Map<string, ShownPage>()
  readonly #lines = new Map<number, Line>()
  readonly #current = new Map<ShownPage, Line>()
  /** Synchronous calls of documents that the browser has not told of yet. */
  readonly #early = new Map<ShownPage, ((line: Line) => void)[]>()

  constructor(
    readonly channel: Channel,
    readonly messages: Messages,
  ) {
    channel.on('Runtime.executionContextCreated', ({ context }) => {
      const { isDefault, frameId } = (context.auxData ?? {}) as { isDefault?: boolean; frameId?: string }
      const page = this.#pages.get(frameId ?? '')
      if (!isDefault || !page || !page.mayTalk(context.origin)) return
      const line: Line = { contextId: context.id, page, received: 0, waiting: [] }
      this.#lines.set(context.id, line)
      this.#current.set(page, line)
      page.lineOpened()
      for (const go of this.#early.get(page) ?? []) go(line)
      this.#early.delete(page)
    })
    channel.on('Runtime.executionContextDestroyed', ({ executionContextId }) =>
      this.#drop(executionContextId),
    )
    channel.on('Runtime.executionContextsCleared', () =>
      [...this.#lines.keys()].forEach(id => this.#drop(id)),
    )
    channel.on('Runtime.bindingCalled', ({ executionContextId, payload }) => {
      const line = this.#lines.get(executionContextId)
      if (line) this.#receive(line, read(payload) as FromPage)
    })
  }

  add(frameId: string, page: ShownPage) {
    this.#pages.set(frameId, page)
  }

  remove(frameId: string) {
    this.#pages.delete(frameId)
  }

  pageOf(frameId: string) {
    return this.#pages.get(frameId)
  }

  /** False when the page has no document that could hear. */
  tell(page: ShownPage, message: ToPage) {
    const line = this.#current.get(page)
    if (line) this.#tell(line, message)
    return Boolean(line)
  }

  /** The page stands still until this has ended. */
  async callSync(page: ShownPage, text: string): Promise<string> {
    const message = read(text) as FromPage
    if (message.type !== 'sync') return write({ error: 'not a call' } satisfies SyncAnswer)
    const line = this.#current.get(page) ?? (await this.#nextLine(page))
    if (line.received < message.count) {
      await new Promise<void>(go => line.waiting.push({ count: message.count, go }))
    }
    return write(await this.messages.callSync(page as unknown as Page, message.channel, message.args))
  }

  #nextLine(page: ShownPage) {
    return new Promise<Line>(go => this.#early.set(page, [...(this.#early.get(page) ?? []), go]))
  }

  #receive(line: Line, message: FromPage) {
    line.received++
    this.messages.take(line.page as unknown as Page, message, (id, answer) =>
      this.#tell(line, { type: 'answer', id, ...answer }),
    )
    line.waiting = line.waiting.filter(({ count, go }) => {
      if (count > line.received) return true
      go()
      return false
    })
  }

  #tell(line: Line, message: ToPage) {
    this.channel.tellBrowser('Runtime.evaluate', {
      expression: `${lineNames.receive}(${JSON.stringify(write(message))})`,
      contextId: line.contextId,
      silent: true,
    })
  }

  #drop(contextId: number) {
    const line = this.#lines.get(contextId)
    if (!line) return
    this.#lines.delete(contextId)
    if (this.#current.get(line.page) === line) this.#current.delete(line.page)
    for (const { go } of line.waiting) go()
  }
}

export const syncPattern = { urlPattern: syncAddress }
