/*
 * Drives one page over the browser's debugging channel: scripts, editing, pictures, PDF and heap
 * snapshots go out as commands. Constructing a page enters it in `core.pages`, and `attach` gives
 * it the frames through which commands and messages travel. `lineOpened` then releases the
 * messages queued so far and fulfils `ready`, and `ended` takes the page out again. `WindowPage`
 * adds loading, reloading and closing for a window's own page.
 */
import { createWriteStream } from 'node:fs'
import { finished } from 'node:stream/promises'
import type { Channel } from '#runtime/browser/connection'
import type { Core } from '#runtime/core'
import { Emitter } from '#runtime/emitter'
import { RuntimeError } from '#runtime/errors'
import type { Frames } from '#runtime/frames'
import type { ToPage } from '#runtime/messageForm'
import type { Bounds, LoadOptions, Page, PageEvents, PageKind, Session, Window } from '#runtime/types'

const editCommands = {
  undo: 'Undo',
  redo: 'Redo',
  cut: 'Cut',
  copy: 'Copy',
  paste: 'Paste',
  delete: 'Delete',
  selectAll: 'SelectAll',
} as const

/** What windows' own pages, views and web views have in common. */
export abstract class ShownPage extends Emitter<PageEvents> {
  url = ''
  title = ''
  loading = false
  crashed = false
  closed = false
  canGoBack = false
  canGoForward = false
  zoom = 1
  userAgent: string
  frameId = ''
  protected frames: Frames | undefined
  /** Messages from before the first document; they wait for it. */
  #early: ToPage[] | undefined = []
  /**
   * Replaced as soon as `ready` below is set up. Fields are initialised in their written order, so
   * this one must stand before it.
   */
  #opened = () => {}
  /** Ends when the first document can hear. */
  readonly ready = new Promise<void>(done => (this.#opened = done))

  constructor(
    protected readonly core: Core,
    readonly kind: PageKind,
    readonly session: Session,
    readonly id = core.newId(),
  ) {
    super()
    this.userAgent = core.userAgent
    core.pages.set(id, this)
  }

  abstract readonly window: Window | undefined
  abstract readonly host: Page | undefined
  /** Whether documents of the origin get the line to the shell. */
  abstract mayTalk(origin: string): boolean

  /**
   * Commands fetch the channel here, so before `attach` and after `ended` they fail with
   * `PageGone`.
   */
  protected get channel(): Channel {
    if (!this.frames || this.closed) throw new RuntimeError('PageGone', 'the page is closed')
    return this.frames.channel
  }

  attach(frames: Frames, frameId: string) {
    this.frames = frames
    this.frameId = frameId
    frames.add(frameId, this)
  }

  lineOpened() {
    const early = this.#early ?? []
    // Cleared before the loop: from now on `send` writes straight to the frames, and a second call
    // finds nothing to repeat.
    this.#early = undefined
    for (const message of early) this.frames?.tell(this, message)
    this.#opened()
  }

  ended() {
    // Only the first call counts, so `closed` is emitted once; listeners already find the page
    // closed and out of `core.pages`.
    if (this.closed) return
    this.closed = true
    this.core.pages.delete(this.id)
    this.emit('closed')
  }

  send(channel: string, ...args: unknown[]) {
    const message: ToPage = { type: 'message', channel, args }
    if (this.#early) this.#early.push(message)
    else this.frames?.tell(this, message)
  }

  async evaluate<Result>(code: string, { userGesture = false } = {}): Promise<Result> {
    // A promise that the code yields is awaited, and its result comes back as a copy, so it must
    // be something that JSON can carry.
    const { result, exceptionDetails } = await this.channel.send('Runtime.evaluate', {
      expression: code,
      awaitPromise: true,
      returnByValue: true,
      userGesture,
    })
    // A thrown error brings its description along; a thrown value without one leaves only the
    // browser's general text.
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result.value as Result
  }

  async edit(command: keyof typeof editCommands) {
    // The event names no key; it is there to carry the editing command.
    await this.channel.send('Input.dispatchKeyEvent', {
      type: 'rawKeyDown',
      commands: [editCommands[command]],
    })
  }

  async capture(area?: Bounds): Promise<Uint8Array> {
    const { data } = await this.channel.send('Page.captureScreenshot', {
      format: 'png',
      clip: area && { ...area, scale: 1 },
    })
    return Buffer.from(data, 'base64')
  }

  async pdf(): Promise<Uint8Array> {
    const { data } = await this.channel.send('Page.printToPDF', { printBackground: true })
    return Buffer.from(data, 'base64')
  }

  async heapSnapshot(file: string) {
    const output = createWriteStream(file)
    const channel = this.channel
    // The snapshot arrives as events while the command runs, so the listener must be there before
    // the command is sent.
    const end = channel.on('HeapProfiler.addHeapSnapshotChunk', ({ chunk }) => void output.write(chunk))
    try {
      await channel.send('HeapProfiler.takeHeapSnapshot', { reportProgress: false })
    } finally {
      end()
      output.end()
    }
    // `end` only announces that nothing more is written; the file is complete when this resolves.
    await finished(output)
  }
}

/** The own page of a window. */
export class WindowPage extends ShownPage {
  readonly host = undefined

  constructor(
    core: Core,
    readonly window: Window,
    readonly start: { data?: unknown },
  ) {
    super(core, 'own', core.session())
  }

  mayTalk(origin: string) {
    return origin === this.core.origin
  }

  async load(url: string, _options: LoadOptions = {}) {
    // A relative address is taken from the shell's origin: `settings` becomes `<origin>/settings`.
    // An absolute one stays as it is.
    const { errorText } = await this.channel.send('Page.navigate', {
      url: new URL(url, `${this.core.origin}/`).href,
    })
    // A failed navigation is reported in the answer, so it has to be turned into an error here.
    if (errorText) throw new Error(errorText)
  }

  reload({ ignoreCache = false } = {}) {
    this.channel.tellBrowser('Page.reload', { ignoreCache })
  }

  /**
   * Only asks the browser; the page counts as closed once `ended` is called.
   */
  close() {
    this.channel.tellBrowser('Page.close')
  }
}
