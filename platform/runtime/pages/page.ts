import { createWriteStream } from 'node:fs'
import { finished } from 'node:stream/promises'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Channel, ProtocolEvents } from '#runtime/browser/connection'
import type { Core } from '#runtime/core'
import { Emitter } from '#runtime/emitter'
import { RuntimeError } from '#runtime/errors'
import type { Frame, Frames } from '#runtime/pages/frames'
import type { PageStart, ToPage } from '#runtime/messages/messageForm'
import { netErrorCode } from '#runtime/requests/netErrors'
import { clientWorld, lineNames } from '#runtime/pages/preload'
import type { BrowserSession } from '#runtime/requests/session'
import { PageDialogs } from '#runtime/pages/pageDialogs'
import type { Paused } from '#runtime/requests/requests'
import type {
  Bounds,
  FormContent,
  LoadFailure,
  LoadOptions,
  OpenRequest,
  Page,
  PageEvents,
  PageKind,
  Point,
  Window,
} from '#runtime/types'

export type Dialog = ProtocolEvents['Page.javascriptDialogOpening'][0]
type Leave = boolean | FormContent
export type DialogAnswer = { accept: boolean; promptText?: string }

const editCommands = {
  undo: 'Undo',
  redo: 'Redo',
  cut: 'Cut',
  copy: 'Copy',
  paste: 'Paste',
  delete: 'Delete',
  selectAll: 'SelectAll',
} as const

/** The browser's error page has it at its end. */
const failureReason = `new Promise(done => {
  const tell = () => done(globalThis.loadTimeDataRaw?.errorCode)
  if (document.readyState === 'loading') addEventListener('DOMContentLoaded', tell)
  else tell()
})`

/** Nobody drops more, and each is a question to the browser. */
const mostFiles = 10_000

/** Milliseconds. A page that answers later is taken for one that stands still. */
const longestScript = 5000

export function failureOf(description: string, url: string) {
  const reason = { code: netErrorCode(description), description, url, mainFrame: true }
  return Object.assign(new Error(description), reason satisfies LoadFailure)
}

/** What windows' own pages, their views and web views have in common. */
export abstract class ShownPage extends Emitter<PageEvents> implements Page {
  url = ''
  origin = ''
  droppedPaths: Promise<string[]> = Promise.resolve([])
  title = ''
  /** From its making on; `stopped` ends it. */
  loading = true
  crashed = false
  closed = false
  canGoBack = false
  canGoForward = false
  /** The browser's number for the present step in the history. */
  protected step = 0
  devToolsOpen = false
  zoom = 1
  userAgent: string
  frameId = ''
  protected frames: Frames | undefined
  #begun = false
  #loaderId = ''
  #loadedId = ''
  /** Ends when it is told that the present document stands for one that did not load. */
  #failure: Promise<void> | undefined
  /** The numbers that the browser gave the preload's scripts, once it has told them. */
  #preload: Promise<string[]> = Promise.resolve([])
  #preloadChange: Promise<void> = Promise.resolve()
  #keys: readonly string[] = []
  /** Messages from before the first document; they wait for it. */
  #early: ToPage[] | undefined = []
  #opened = () => {}
  /** Ends when the first document can hear. */
  readonly ready = new Promise<void>(done => (this.#opened = done))

  constructor(
    protected readonly core: Core,
    readonly kind: PageKind,
    readonly session: BrowserSession,
    protected data: unknown,
    readonly id = core.newId(),
  ) {
    super()
    this.userAgent = core.userAgent
    this.dialogs = new PageDialogs(core, kind === 'own')
    core.pages.set(id, this)
    core.cookieFiles.expect(session.partition)
  }

  abstract readonly window: Window | undefined
  abstract readonly host: Page | undefined
  /** Whether documents of the origin get the line to the shell. */
  abstract mayTalk(origin: string): boolean
  abstract reload(options?: { ignoreCache?: boolean; userAgent?: string }): void
  abstract stop(): void
  abstract back(): void
  abstract forward(): void
  abstract focus(): void
  abstract print(): void
  abstract close(): void

  get start(): PageStart {
    const opener = this.knowsOpener ? this.opener?.id : undefined
    return { id: this.id, kind: this.kind, data: this.data, opener }
  }

  get opener(): ShownPage | undefined {
    return this.core.openers.of(this)
  }
  get knowsOpener(): boolean {
    return this.core.openers.isKnown(this)
  }
  setOpener(opener: Page, mark?: string) {
    this.core.openers.set(this, opener as ShownPage, mark)
  }

  get answersForm() {
    return false
  }

  get isAttached() {
    return this.frames !== undefined && !this.closed
  }

  /** The connection that shows it. A closed page has none. */
  get heldFrames(): Frames {
    if (!this.frames || this.closed) throw new RuntimeError('PageGone', 'the page is closed')
    return this.frames
  }
  protected get channel(): Channel {
    return this.heldFrames.channel
  }

  attach(frames: Frames, frameId: string) {
    this.frames = frames
    this.frameId = frameId
    frames.add(frameId, this)
  }

  /** What every page needs before its first document. None may be awaited: the page may stand still. */
  prepare(send: Channel['tellBrowser']) {
    send('Page.enable')
    send('Runtime.enable')
    // For debuggers the browser would note the callers of each error and request, and parse whole scripts again for it.
    send('Runtime.setMaxCallStackSizeToCapture', { size: 0 })
    send('Inspector.enable')
    send('Page.setLifecycleEventsEnabled', { enabled: true })
    send('Runtime.addBinding', {
      name: lineNames.send,
      executionContextName: this.kind === 'own' ? undefined : clientWorld,
    })
    send('Network.setUserAgentOverride', { userAgent: this.userAgent })
    this.installPreload(true).catch(() => {})
  }

  protected readonly dialogs: PageDialogs
  #usedClick = 0
  /** For one thing that the page wants; later clicks are good for the next. */
  useClick(click: number) {
    const isNew = click > this.#usedClick
    if (isNew) this.#usedClick = click
    return isNew
  }

  /** Nobody may listen before the first document is there. */
  async askForWindow(request: OpenRequest) {
    for (let turn = 0; !this.hasListener('openRequested') && turn < 200; turn++) await sleep(50)
    this.emit('openRequested', request)
  }

  // What the browser tells.

  lineOpened() {
    if (this.#keys.length) this.tellPage('claimKeys', this.#keys)
    if (this.zoom !== 1) this.drawZoom()
    const early = this.#early ?? []
    this.#early = undefined
    for (const message of early) this.frames?.tell(this, message)
    this.#opened()
  }

  startedLoading() {
    this.#begun = true
    this.loading = true
  }

  stoppedLoading() {
    // The empty document before the first page ends too.
    if (!this.#begun) return
    this.loading = false
    this.emit('stopped')
  }

  navigated({ url, urlFragment = '', loaderId, unreachableUrl, securityOrigin }: Frame) {
    this.#begun = true
    this.#loaderId = loaderId
    this.origin = securityOrigin
    this.droppedPaths = Promise.resolve([])
    this.crashed = false
    this.url = unreachableUrl ?? url + urlFragment
    this.core.openers.navigated(this, url)
    this.#failure = unreachableUrl ? this.tellFailure(unreachableUrl) : undefined
    if (!unreachableUrl) void this.tellNavigation(false)
  }

  movedWithin(url: string) {
    this.url = url
    void this.tellNavigation(true)
  }

  /** Pages tell of a step before the browser has taken it, and until then it refuses to answer. */
  async #historyAt(url: string) {
    for (let answers = 0; !this.closed && this.url === url; await sleep(20)) {
      const history = await this.channel.send('Page.getNavigationHistory').catch(() => undefined)
      if (!history) continue
      if (history.entries[history.currentIndex]?.url === url || ++answers > 5) return history
    }
  }

  /** Whoever hears of a step finds the history as it is after it. */
  protected async followHistory() {
    const history = await this.#historyAt(this.url)
    if (!history) return
    const { currentIndex, entries } = history
    this.canGoBack = entries.slice(0, currentIndex).some(entry => !entry.url.startsWith('about:blank#'))
    this.canGoForward = currentIndex < entries.length - 1
    this.step = entries[currentIndex]?.id ?? 0
  }

  protected async tellNavigation(inPage: boolean) {
    const { url } = this
    await this.followHistory()
    this.emit('navigated', { url, inPage })
  }

  /** The browser's error page is a step in the history like any other. */
  protected async tellFailure(url: string) {
    const loaderId = this.#loaderId
    const reason = this.channel
      .send('Runtime.evaluate', { expression: failureReason, awaitPromise: true, returnByValue: true })
      .catch(() => ({ result: { value: undefined } }))
    const [{ result }] = await Promise.all([reason, this.followHistory()])
    // The user may have gone on from there.
    if (loaderId !== this.#loaderId) return
    const description = String(result.value ?? 'ERR_FAILED')
    this.emit('failed', { code: netErrorCode(description), description, url, mainFrame: true })
  }

  async lived(name: string, loaderId: string) {
    if (this.#failure) await this.#failure
    if (loaderId !== this.#loaderId) return
    if (name === 'DOMContentLoaded') this.emit('domReady')
    if (name !== 'load') return
    this.#loadedId = loaderId
    this.emit('loaded')
  }

  /** While a page is asked something, the browser loads nothing there. */
  protected undisturbed: Promise<void> = Promise.resolve()
  dialogClosed = () => {}

  /** Alerts and questions of the page itself go to the user; going away is up to the shell. */
  async dialogOpened(dialog: Dialog): Promise<DialogAnswer> {
    this.undisturbed = new Promise(done => (this.dialogClosed = done))
    if (dialog.type === 'beforeunload') return { accept: await this.mayLeave() }
    return this.dialogs.ask(dialog, this.window)
  }

  /** The page stands still for the user's answer. */
  isAsking() {
    return Promise.race([this.undisturbed.then(() => false), sleep(0, true)])
  }

  #waking: Promise<void> | undefined
  wake(): Promise<void> {
    // what cannot be asked any more needs no waking
    this.#waking ??= this.#breakOff()
      .catch(() => {})
      .finally(() => (this.#waking = undefined))
    return this.#waking
  }
  async #breakOff() {
    if (this.crashed) return
    const { channel } = this
    const answer = channel.send('Runtime.evaluate', { expression: '0' }).then(() => true)
    if (await Promise.race([answer, sleep(longestScript, false, { ref: false })])) return
    // one that waits for the user's answer goes on by itself
    if (!(await this.isAsking())) channel.tellBrowser('Runtime.terminateExecution')
  }

  /** The server of its address wants a name and a password, as no page could ask for them. */
  logIn(origin: string) {
    return this.dialogs.logIn(origin, this.window)
  }

  protected mayLeave(): boolean | Promise<boolean> {
    let answer: boolean | Promise<boolean> = true
    this.emit('leaving', { decide: mayLeave => void (answer = mayLeave) })
    return answer
  }

  /** Asked before a document of the frame is requested. A form is what the request goes out as. */
  mayLoad(_asked: Paused): Leave | Promise<Leave> {
    return true
  }

  ranAground() {
    this.crashed = true
    this.loading = false
    this.dialogClosed()
    this.emit('crashed', 'crashed')
  }

  ended() {
    if (this.closed) return
    this.closed = true
    this.frames?.remove(this.frameId)
    if (this.host === undefined || this.kind !== 'own') this.frames?.close()
    this.core.pages.delete(this.id)
    this.emit('closed')
  }

  // What the shell wants.

  protected addressOf(url: string) {
    return url
  }

  async load(url: string, options: LoadOptions = {}) {
    const address = this.addressOf(url)
    if (options.userAgent !== undefined) this.setUserAgent(options.userAgent)
    // Of two preloads the older one would run.
    await Promise.all([this.#preloadChange, this.undisturbed])
    const moved = address.includes('#') && this.whenMoved()
    const { errorText, loaderId } = await this.channel.send('Page.navigate', {
      url: address,
      frameId: this.frameId,
      referrer: options.referrer,
    })
    if (errorText) throw failureOf(errorText, address)
    if (!loaderId) {
      await moved
      await this.stepped()
    }
    // A quick page has loaded before this goes on.
    else if (loaderId !== this.#loadedId) await this.whenLoaded()
  }

  /** The address lies within the present document: the browser loads nothing. */
  protected async stepped() {}

  protected whenMoved() {
    return new Promise<void>(done => {
      this.once('navigated', () => done())
      this.once('closed', done)
    })
  }

  /** Also when it was stopped, or the page closed. */
  protected whenLoaded() {
    return new Promise<void>(done => {
      this.once('stopped', done)
      this.once('closed', done)
    })
  }

  setData(data: unknown) {
    this.data = data
    this.renewPreload()
  }

  /** After a change of what it starts with. */
  renewPreload() {
    this.#preloadChange = this.installPreload().catch(() => {})
  }

  /** Before the code of every further document. The command is on its way when this returns. */
  async installPreload(isFirst = false) {
    const { channel } = this
    // A page that moved to another element left its preloads behind.
    const last = isFirst ? [] : this.#preload
    const added = this.core.preloads.scripts(this.start).map(script =>
      channel.send('Page.addScriptToEvaluateOnNewDocument', {
        ...script,
        // A busy machine may have made the first document before the browser told of it.
        runImmediately: isFirst,
      }),
    )
    this.#preload = Promise.all(added).then(
      scripts => scripts.map(({ identifier }) => identifier),
      () => [],
    )
    for (const identifier of await last) {
      channel.tellBrowser('Page.removeScriptToEvaluateOnNewDocument', { identifier })
    }
  }

  send(channel: string, ...args: unknown[]) {
    const message: ToPage = { type: 'message', channel, args }
    if (this.#early) this.#early.push(message)
    else this.frames?.tell(this, message)
  }

  /** A task for the runtime inside the page. */
  askPage(task: string, ...args: unknown[]) {
    if (!this.frames) return Promise.reject(new RuntimeError('PageGone', 'the page is closed'))
    return this.frames.ask(this, task, args)
  }
  /** When nobody waits for the end: a page that has gone needs no answer. */
  tellPage(task: string, ...args: unknown[]) {
    this.askPage(task, ...args).catch(() => {})
  }

  async evaluate<Result>(code: string, { userGesture = false } = {}): Promise<Result> {
    const { result, exceptionDetails } = await this.channel.send('Runtime.evaluate', {
      expression: code,
      // The line of a web page ends apart from the page's code.
      contextId: this.kind === 'own' ? this.frames?.contextOf(this) : undefined,
      awaitPromise: true,
      returnByValue: true,
      userGesture,
    })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result.value as Result
  }

  async evaluateInFrames(_code: string): Promise<unknown[]> {
    return []
  }

  /** A sheet of its own is not held back by the page's rules about its content. */
  async insertStyle(css: string) {
    const name = `style${this.core.newId()}`
    await this.askPage('insertStyle', name, css)
    return async () => this.tellPage('removeStyle', name)
  }

  setUserAgent(userAgent: string) {
    this.userAgent = userAgent || this.core.userAgent
    this.channel.tellBrowser('Network.setUserAgentOverride', { userAgent: this.userAgent })
  }

  /** Own pages: by their style, which tells them the zoom as `--page-zoom`. */
  setZoom(factor: number) {
    this.zoom = factor
    this.drawZoom()
  }
  protected drawZoom() {
    this.tellPage('zoom', this.zoom)
  }

  setMuted(_on: boolean) {}

  claimKeys(keys: readonly string[]) {
    this.#keys = keys
    this.tellPage('claimKeys', keys)
  }

  async edit(command: keyof typeof editCommands) {
    await this.channel.send('Input.dispatchKeyEvent', {
      type: 'rawKeyDown',
      commands: [editCommands[command]],
    })
  }

  async copyImageAt(point: Point) {
    const image = (await this.askPage('pictureAt', point)) as Uint8Array | undefined
    if (image) await this.core.desktop.clipboard.write({ image })
  }

  async find(text: string, options: { backwards?: boolean; matchCase?: boolean } = {}) {
    return (await this.askPage('find', text, options)) as { count: number; current: number }
  }

  stopFinding() {
    this.tellPage('stopFinding')
  }

  async capture(area?: Bounds): Promise<Uint8Array> {
    const clip = area && { ...area, scale: 1 }
    const { data } = await this.channel.send('Page.captureScreenshot', { format: 'png', clip })
    return Buffer.from(data, 'base64')
  }

  async pdf(): Promise<Uint8Array> {
    const { data } = await this.channel.send('Page.printToPDF', { printBackground: true })
    return Buffer.from(data, 'base64')
  }

  abstract download(url: string, referrer?: string): void

  openDevTools() {
    this.core.devTools.open(this).catch(() => {})
  }

  closeDevTools() {
    this.core.devTools.close(this)
  }

  /** Local paths of the files that the page's runtime has just been given. */
  async filePaths(count: number) {
    const { channel } = this
    const contextId = this.frames?.contextOf(this)
    const pathAt = async (_: unknown, at: number) => {
      const expression = `${lineNames.receive}.files[${at}]`
      const { result } = await channel.send('Runtime.evaluate', { expression, contextId })
      if (!result.objectId) return ''
      const { path } = await channel.send('DOM.getFileInfo', { objectId: result.objectId })
      channel.tellBrowser('Runtime.releaseObject', { objectId: result.objectId })
      return path
    }
    return Promise.all(Array.from({ length: Math.min(count, mostFiles) }, pathAt))
  }

  /** Into a field that the page's runtime has made for it. */
  async pickFile(token: string, path: string) {
    const { result } = await this.channel.send('Runtime.evaluate', {
      expression: `${lineNames.receive}.inputs[${JSON.stringify(token)}]`,
      contextId: this.frames?.contextOf(this),
    })
    await this.channel.send('DOM.setFileInputFiles', { files: [path], objectId: result.objectId })
    this.channel.tellBrowser('Runtime.releaseObject', { objectId: result.objectId! })
  }

  /** The browser's target that shows the page. */
  get targetId() {
    return this.frameId
  }

  processId() {
    return this.core.processes.idOf(this)
  }

  async memory() {
    const [heap, caches] = await Promise.all([
      this.channel.send('Runtime.getHeapUsage'),
      this.core.processes.cachesOf(this),
    ])
    return {
      scripts: { used: heap.usedSize, total: heap.totalSize },
      document: heap.embedderHeapUsedSize,
      caches,
    }
  }

  async freeMemory() {
    // Caches are the process's own, and the browser tells all processes at once.
    await this.core.browser.send('Memory.simulatePressureNotification', { level: 'critical' })
    await this.channel.send('HeapProfiler.collectGarbage')
  }

  async heapSnapshot(file: string) {
    const output = createWriteStream(file)
    const { channel } = this
    const end = channel.on('HeapProfiler.addHeapSnapshotChunk', ({ chunk }) => void output.write(chunk))
    try {
      await channel.send('HeapProfiler.takeHeapSnapshot', { reportProgress: false })
    } finally {
      end()
      output.end()
    }
    await finished(output)
  }
}
