/*
 * Keeps one page that lies over a window: its kind, its address and the native view that shows it.
 * The owner is looked up anew at each read, so it can change or be undefined. Laying out goes
 * through place and loading through loadURL, which takes the entry as it stands at that moment and
 * the options given at creation.
 */
import { BrowserType, type ViewKind } from '#constant/browserKinds'
import type { Bounds, CreateViewOptions, LeftStorage } from '#constant/records'
import type { BrelView, BrelWindow, Logger } from '#main/types'
import { takeForm } from '#main/views/sentForms'
import type { View } from '#runtime/types'

/** Views that nobody has shown yet, or that are put aside, lie out of sight. */
export const parked: Bounds = { x: -1, y: -1, width: 1, height: 1 }
const isParked = ({ x, y, width, height }: Bounds) => x < 0 || y < 0 || width <= 1 || height <= 1

interface Parts {
  nativeView: View
  options: CreateViewOptions
  ownerOf(view: View): BrelWindow | undefined
  addressOf(entry: string, options: CreateViewOptions): string
  logger: Logger
}

/** A page laid over a window's own, with its kind. */
export class ShellView implements BrelView {
  readonly browserType: number
  readonly nativeView: View
  readonly metaData: Record<string, unknown>
  entry: string
  storage?: LeftStorage
  lastFocusedTime = performance.now()
  lastFocusedBounds: Bounds | undefined

  constructor(
    readonly kind: ViewKind,
    private readonly parts: Parts,
  ) {
    this.browserType = BrowserType[kind] | BrowserType.BrelView
    this.nativeView = parts.nativeView
    this.metaData = parts.options.metaData ?? {}
    this.entry = parts.options.url ?? ''
    this.storage = parts.options.storage
  }

  get id() {
    return this.nativeView.id
  }
  get webContents() {
    return this.nativeView
  }
  get owner() {
    return this.parts.ownerOf(this.nativeView)
  }

  /**
   * Bounds that count as parked all become the same parked square, with both follow flags off. {
   * x: 0, y: 40, width: 800, height: 600 } passes as it is with both on; a width of 1 or an x of
   * -5 parks the view.
   */
  place(bounds: Bounds) {
    const follows = !isParked(bounds)
    this.nativeView.setBounds(follows ? bounds : parked, { width: follows, height: follows })
  }

  async loadURL() {
    if (!this.entry) return
    const { httpReferrer: referrer, postData, userAgent } = this.parts.options
    // A failure ends in the log here, so a caller may leave the promise unawaited.
    try {
      await this.nativeView.load(this.parts.addressOf(this.entry, this.parts.options), {
        referrer,
        post: postData && takeForm(postData),
        userAgent,
      })
    } catch (error) {
      // Also a load that became a download or was stopped.
      this.parts.logger.info('页面未加载', { webContentsId: this.id, error })
    }
  }

  close() {
    this.nativeView.close()
  }
}
