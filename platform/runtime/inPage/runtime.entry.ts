import type { ExposedMembers, PageRuntime } from '#constant/pageRuntime'
import { emptyPage, internal, type PageStart } from '#runtime/messages/messageForm'
import { holdFocus } from '#runtime/inPage/heldFocus'
import { LargeRequests } from '#runtime/inPage/largeRequests'
import { matchBorder } from '#runtime/inPage/border'
import { restCaret } from '#runtime/inPage/caret'
import { describeKey, takeBrowserKeys } from '#runtime/inPage/browserKeys'
import { streamDisplay } from '#runtime/inPage/displayStream'
import { followClicks, keepLastClick, noteClicks } from '#runtime/inPage/clicks'
import { Crossing } from '#runtime/inPage/crossing'
import {
  catchNewWindows,
  claimKeys,
  keepPage,
  offerEdits,
  replaceMenu,
  watchDocument,
  windowCalls,
} from '#runtime/inPage/document'
import { createFiles, watchDrops } from '#runtime/inPage/files'
import { offerFind } from '#runtime/inPage/find'
import { askBeforeClosing, stayAtHome } from '#runtime/inPage/leave'
import { offerMenus } from '#runtime/inPage/menu'
import { noticeDesk, replaceNotices } from '#runtime/inPage/notices'
import type { PageWorld } from '#runtime/inPage/pageWorld.entry'
import { offerPictures } from '#runtime/inPage/pictures'
import { createPace } from '#runtime/inPage/pace'
import { Port } from '#runtime/inPage/port'
import { noteSentForm } from '#runtime/inPage/sentForm'
import { offerViews } from '#runtime/inPage/views'
import { ViewElements } from '#runtime/inPage/viewElements'
import { windowDesk } from '#runtime/inPage/windowDesk'

/**
 * Runs before the code of every document, in frames too; in web pages apart from their own code. Answers what the
 * preload gets; nothing where none may run: in frames of a page, and in the empty document that comes before a page.
 */
export default function start(
  names: { send: string; receive: string; sendKey: string },
  own: PageStart,
): PageRuntime | undefined {
  const globals = globalThis as unknown as Record<string, unknown>
  const send = globals[names.send] as ((text: string) => void) | undefined
  // Page code must not find the way to the shell itself, only what its preload hands on.
  delete globals[names.send]
  const sendKey = globals[names.sendKey] as typeof send
  delete globals[names.sendKey]
  const page = window.parent === window ? own : startOfView()
  noteClicks()
  const browserKeys = takeBrowserKeys({ isOwn: page?.kind === 'own' })
  if (!page) browserKeys.unused = event => sendKey?.(JSON.stringify(describeKey(event)))
  if (own.kind !== 'own') noteSentForm()
  if (!page || !send || location.protocol === 'about:') return

  const port = new Port(send, page.kind === 'own' ? undefined : createPace())
  // what stands for a page that did not load has its menu, and nothing else to say
  if (location.protocol === 'chrome-error:') return void replaceMenu(port)
  const receive = Object.assign(port.receive, { files: [] as File[], inputs: {} })
  Object.defineProperty(globals, names.receive, { value: receive, enumerable: false })
  watchDocument(port)
  browserKeys.unused = claimKeys(port, page.kind === 'own')
  offerEdits(port)
  offerFind(port)
  restCaret()
  port.open()
  const { id, kind, data, opener } = page
  const windows = windowCalls(port, followClicks())
  const { calls, lastClick } = windows
  const { sendSync, on } = port
  const [invoke, post] = [forPreload(port.invoke), forPreload(port.send)]
  const common = {
    id,
    kind,
    data,
    invoke,
    send: post,
    sendSync,
    on,
    openWindow: calls.open,
    leadWindow: (page: number, address: string) => port.send('runtime:leadWindow', page, address),
    disownWindow: (mark: string) => port.send('runtime:disownWindow', mark),
    lastClick,
  }
  if (kind !== 'own') {
    if (kind === 'guest') browserKeys.unused = event => port.send('runtime:unusedKey', describeKey(event))
    port.offer({
      unusedKey: (key: string) =>
        browserKeys.unused?.(new KeyboardEvent('keydown', JSON.parse(key) as KeyboardEventInit)),
    })
    keepLastClick(port)
    watchDrops(port, receive)
    keepPage(calls.open)
    return {
      ...common,
      expose: exposure(port, windows, opener),
      sendToHost: (channel, ...args) => port.send('runtime:toHost', channel, args),
      pathOfFile: () => '',
      fileOf: refuse,
      displayStream: refuse,
      sendLarge: refuse,
      createGuest: refuse,
    }
  }
  const expose = (members: object) => void Object.assign(window, members)
  expose(calls)
  replaceNotices(noticeDesk(port))
  const elements = new ViewElements(port)
  catchNewWindows(port)
  stayAtHome(port)
  holdFocus()
  if (window.parent === window) {
    offerViews(port, elements)
    offerMenus(port)
    offerPictures(port)
    matchBorder()
    askBeforeClosing(port)
  }
  if (location.pathname === emptyPage) return
  return {
    ...common,
    expose,
    sendToHost: refuse,
    ...createFiles(port, receive),
    displayStream: display => streamDisplay(port, display),
    sendLarge: new LargeRequests(port).send,
    createGuest: options => elements.open(options),
  }
}

/** Web pages may get their preload's way to the shell. What the runtime itself says to it stays apart. */
const forPreload =
  <Answer>(call: (channel: string, ...args: unknown[]) => Answer) =>
  (channel: string, ...args: unknown[]) => {
    if (channel.startsWith(internal)) throw new Error(`not a channel for pages: ${channel}`)
    return call(channel, ...args)
  }

function refuse(): never {
  throw new Error('this kind of page cannot do that')
}

function startOfView() {
  try {
    return window.frameElement?.runtimeStart
  } catch {
    return undefined
  }
}

/** The world of the page's code begins when the preload has run, and finds all that it has exposed. */
function exposure(port: Port, { calls, keepClick, by }: ReturnType<typeof windowCalls>, opener?: number) {
  const exposed: ExposedMembers[] = [calls]
  Crossing.ofClient<PageWorld>(page => {
    page.replaceNotices(noticeDesk(port))
    exposed.forEach(page.define)
    page.connectWindows(keepClick, windowDesk(port, page.answer), opener)
    port.offer({
      windowChanged: page.windowChanged,
      openWindow: (address: string, name: string, click: number) =>
        by(click, () => page.openWindow(address, name)),
    })
  })
  return (members: ExposedMembers) => void exposed.push(members)
}
