import type { Channel, ProtocolEvents } from '#runtime/browser/connection'
import {
  type Answer,
  type FromPage,
  type SyncCall,
  type ToPage,
  readFromPage,
} from '#runtime/messages/messageForm'
import type { Messages } from '#runtime/messages/messages'
import type { ShownPage } from '#runtime/pages/page'
import { createJoiner, cut, longestOfWebPage } from '#runtime/messages/pieces'
import { read, write } from '#runtime/messages/plainData'
import { clientWorld, lineNames } from '#runtime/pages/preload'

export type Frame = ProtocolEvents['Page.frameNavigated'][0]['frame']

/** A document's line to the shell, from its making to the next document of the same frame. */
interface Line {
  readonly contextId: number
  readonly page: ShownPage
  /** The page's runtime has said that it listens. */
  open: boolean
  readonly join: (piece: string) => string | undefined
  /** In pieces. */
  received: number
  /** Synchronous calls that have overtaken messages sent before them. */
  waiting: { count: number; go: () => void }[]
  readonly asked: Map<number, { done: (result: unknown) => void; fail: (error: Error) => void }>
}

/**
 * The documents that one renderer connection shows. Most hold one page; a window's also holds its own views.
 * Who speaks is taken from the browser's word about the frame, never from the message.
 */
export class Frames {
  readonly #pages = new Map<string, ShownPage>()
  readonly #lines = new Map<number, Line>()
  readonly #current = new Map<ShownPage, Line>()
  /** Synchronous calls of documents that the browser has not told of yet. */
  readonly #early = new Map<ShownPage, ((line: Line) => void)[]>()
  /** Whose document each frame shows, also within web pages. */
  readonly #origins = new Map<string, string>()
  #lastAsked = 0

  constructor(
    readonly channel: Channel,
    private readonly messages: Messages,
  ) {
    this.#keepLines()
    this.#followLoading()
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

  /** The frame may lie inside a web page. */
  pageAround(frameId: string) {
    return this.#pages.get(frameId) ?? [...this.#pages.values()][0]
  }

  /** Frames of other sites have channels of their own. */
  hearOrigins(channel: Channel) {
    channel.on('Page.frameNavigated', ({ frame }) => this.#origins.set(frame.id, frame.securityOrigin))
    channel.on(
      'Page.frameDetached',
      ({ frameId, reason }) => reason === 'remove' && this.#origins.delete(frameId),
    )
  }
  originOf(frameId: string) {
    return this.#origins.get(frameId)
  }

  contextOf(page: ShownPage) {
    return this.#current.get(page)?.contextId
  }

  #keepLines() {
    const { channel } = this
    channel.on('Runtime.executionContextCreated', ({ context }) => {
      const { isDefault, frameId } = (context.auxData ?? {}) as { isDefault?: boolean; frameId?: string }
      const page = this.#pages.get(frameId ?? '')
      const isOurs = page?.kind === 'own' ? isDefault : context.name === clientWorld
      if (!page || !isOurs || !page.mayTalk(context.origin)) return
      const line: Line = {
        contextId: context.id,
        page,
        open: false,
        join: createJoiner(page.kind === 'own' ? Infinity : longestOfWebPage),
        received: 0,
        waiting: [],
        asked: new Map(),
      }
      this.#lines.set(context.id, line)
      this.#current.set(page, line)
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
      if (line) this.#receive(line, payload)
    })
  }

  #followLoading() {
    const { channel } = this
    const of = (frameId: string | undefined) => this.#pages.get(frameId ?? '')
    channel.on('Page.frameStartedNavigating', ({ frameId, navigationType }) => {
      if (!/sameDocument/i.test(navigationType)) of(frameId)?.emit('started')
    })
    channel.on('Page.frameStartedLoading', ({ frameId }) => of(frameId)?.startedLoading())
    channel.on('Page.frameStoppedLoading', ({ frameId }) => of(frameId)?.stoppedLoading())
    channel.on('Page.frameNavigated', ({ frame }) => of(frame.id)?.navigated(frame))
    channel.on('Page.navigatedWithinDocument', ({ frameId, url }) => of(frameId)?.movedWithin(url))
    channel.on('Page.lifecycleEvent', ({ frameId, loaderId, name }) => of(frameId)?.lived(name, loaderId))
    channel.on('Page.javascriptDialogOpening', dialog => {
      void this.pageAround(dialog.frameId)
        ?.dialogOpened(dialog)
        .then(answer => channel.tellBrowser('Page.handleJavaScriptDialog', answer))
    })
    channel.on('Page.javascriptDialogClosed', () => this.#pages.forEach(page => page.dialogClosed()))
    channel.on('Inspector.targetCrashed', () => {
      // The browser tells nothing of the documents that went with the process.
      this.close()
      this.#pages.forEach(page => page.ranAground())
    })
  }

  /** False when the page has no document that could hear. */
  tell(page: ShownPage, message: ToPage) {
    const line = this.#current.get(page)
    if (!line?.open) return false
    this.#tell(line, message)
    return true
  }

  /** Lets the runtime inside the page do something. Rejects when the document goes before it has answered. */
  ask(page: ShownPage, task: string, args: unknown[]) {
    return new Promise<unknown>((done, fail) => {
      const line = this.#current.get(page)
      if (!line?.open) return fail(new Error(`${task}: the page has no document`))
      const id = ++this.#lastAsked
      line.asked.set(id, { done, fail })
      this.#tell(line, { type: 'ask', id, task, args })
    })
  }

  /** The page stands still until this has ended. */
  async callSync(page: ShownPage, body: string): Promise<string> {
    const space = body.indexOf(' ')
    const count = Number(body.slice(0, space))
    const line = this.#current.get(page) ?? (await this.#nextLine(page))
    if (line.received < count) await new Promise<void>(go => line.waiting.push({ count, go }))
    const { channel, args } = read(line.join(body.slice(space + 1)) ?? '') as SyncCall
    return write(await this.messages.callSync(page, channel, args))
  }

  #nextLine(page: ShownPage) {
    return new Promise<Line>(go => this.#early.set(page, [...(this.#early.get(page) ?? []), go]))
  }

  #receive(line: Line, piece: string) {
    line.received++
    const text = line.join(piece)
    const message = text === undefined ? undefined : readFromPage(text)
    if (message) this.#take(line, message)
    line.waiting = line.waiting.filter(({ count, go }) => {
      if (count > line.received) return true
      go()
      return false
    })
  }

  #take(line: Line, message: FromPage) {
    if (message.type === 'hello') {
      line.open = true
      line.page.lineOpened()
    } else if (message.type === 'answer') this.#settle(line, message.id, message)
    else
      this.messages.take(line.page, message, (id, answer) =>
        this.#tell(line, { type: 'answer', id, ...answer }),
      )
  }

  #settle(line: Line, id: number, { result, error }: Answer) {
    const asked = line.asked.get(id)
    line.asked.delete(id)
    if (error === undefined) asked?.done(result)
    else asked?.fail(new Error(error))
  }

  #tell(line: Line, message: ToPage) {
    for (const piece of cut(write(message))) {
      this.channel.tellBrowser('Runtime.evaluate', {
        expression: `${lineNames.receive}(${JSON.stringify(piece)})`,
        contextId: line.contextId,
        silent: true,
      })
    }
  }

  /** Nothing is answered any more. */
  close() {
    for (const id of this.#lines.keys()) this.#drop(id)
  }

  #drop(contextId: number) {
    const line = this.#lines.get(contextId)
    if (!line) return
    this.#lines.delete(contextId)
    if (this.#current.get(line.page) === line) this.#current.delete(line.page)
    for (const { go } of line.waiting) go()
    for (const { fail } of line.asked.values()) fail(new Error('the document is gone'))
  }
}
