import type { ExposedMembers, PageWindows } from '#constant/pageRuntime'
import { Crossing } from '#runtime/inPage/crossing'
import { replaceNotices } from '#runtime/inPage/notices'
import { createOpenCall, type KeepClick } from '#runtime/inPage/openCall'
import { OtherWindows, type WindowDesk } from '#runtime/inPage/otherWindows'
import type { WindowChange, WindowUse } from '#runtime/messages/messageForm'
import { pacePrints, printing } from '#runtime/inPage/printing'
import { hearOpener } from '#runtime/inPage/writtenWindow'

let others: OtherWindows | undefined

/** Here frames of the page's origin find how it opens windows, and the page their `open`. */
const place = Symbol.for('runtime:windows')
const ownOpen = Symbol.for('runtime:open')
type Way = Parameters<typeof createOpenCall>

/** The frame whose link or form the user has pressed. */
function pressedFrame(at: Window = window): Window {
  try {
    const inner = (at.document.activeElement as HTMLIFrameElement | null)?.contentWindow
    return inner && ownOpen in inner ? pressedFrame(inner) : at
  } catch {
    return at
  }
}

/** The client's own calls, of which `connectWindows` makes the page's. */
const given: Partial<PageWindows> = {}

/** What the client's world does to the world of a web page's own code. */
const pageWorld = {
  /** On the page's `window`. */
  define({ open = given.open, windowAt = given.windowAt, ...members }: ExposedMembers) {
    Object.assign(given, { open, windowAt })
    Object.assign(window, members)
  },
  replaceNotices,
  /** Once all is defined. */
  connectWindows(keepClick: KeepClick, desk: WindowDesk, opener?: number) {
    others = new OtherWindows(desk, given.windowAt!)
    others.nameSources()
    const way: Way = [given.open!, keepClick, others, new Map()]
    Object.defineProperty(window, place, { value: way })
    replaceOpen(way)
    if (opener) window.opener = others.windowAt(opener)
  },
  answer(page: number, use: WindowUse) {
    printing.left ||= 1
    return others?.answer(page, use)
  },
  windowChanged: (page: number, change: WindowChange) => others?.changed(page, change),
  /** For a link or a form, of which the shell knows more. */
  openWindow(address: string, name: string) {
    const { [ownOpen]: open } = pressedFrame() as unknown as Record<symbol, typeof window.open>
    open?.(address, name)
    return Boolean(open)
  },
}
export type PageWorld = typeof pageWorld

/** The browser refuses them to web views. Pages that do not find them offer a download, or a field for files. */
const refusedPickers = ['showOpenFilePicker', 'showSaveFilePicker', 'showDirectoryPicker']

/** Runs among a web page's own code, before it, in every document. */
export default function start() {
  for (const name of refusedPickers) Reflect.deleteProperty(window, name)
  // it refuses to share the screen, too; pages on plain addresses have no devices at all
  if ('MediaDevices' in window) Reflect.deleteProperty(MediaDevices.prototype, 'getDisplayMedia')
  pacePrints()
  if (window.parent !== window) return replaceOpen(wayOfPage() ?? wayAlone())
  hearOpener()
  Crossing.ofPage(pageWorld)
}

/** In the attributes of an element `open` is the document's, which opens a window where it gets features too. */
function replaceOpen(way: Way) {
  const open = (window.open = createOpenCall(...way))
  const empty = Document.prototype.open
  const replaced = function (this: Document, ...given: string[]) {
    return given.length > 2 ? open(...given) : Reflect.apply(empty, this, given)
  }
  Document.prototype.open = replaced as typeof empty
  Object.defineProperty(window, ownOpen, { value: open, configurable: true })
}

function wayOfPage() {
  try {
    return (window.top as unknown as Record<symbol, Way | undefined>)[place]
  } catch {
    return undefined
  }
}

/**
 * A frame of another site must not keep hold of the window that it opens: the browser would stop both until the shell
 * has looked at the new one.
 */
function wayAlone(): Way {
  const open = window.open.bind(window)
  const openFreely = (url: string, name?: string, features?: string) => {
    open(url, name, [features, 'noopener'].filter(Boolean).join())
    return null
  }
  return [openFreely, () => go => go()]
}
