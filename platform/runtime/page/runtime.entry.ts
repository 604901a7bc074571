import type { PageRuntime } from '#constant/pageRuntime'
import { emptyPage, type PageStart } from '#runtime/messageForm'
import { holdFocus } from '#runtime/page/heldFocus'
import { LargeRequests } from '#runtime/page/largeRequests'
import { matchBorder } from '#runtime/page/border'
import { restCaret } from '#runtime/page/caret'
import { takeBrowserKeys } from '#runtime/page/browserKeys'
import { streamDisplay } from '#runtime/page/displayStream'
import { catchNewWindows, offerEdits, replaceWindowCalls, watchDocument } from '#runtime/page/document'
import { askPaths, createFiles } from '#runtime/page/files'
import { offerFind } from '#runtime/page/find'
import { askBeforeClosing, stayAtHome } from '#runtime/page/leave'
import { offerMenus } from '#runtime/page/menu'
import { replaceNotices } from '#runtime/page/notices'
import { offerPictures } from '#runtime/page/pictures'
import { Port } from '#runtime/page/port'
import { offerViews } from '#runtime/page/views'
import { WebViews } from '#runtime/page/webViews'

/**
 * Runs before the code of every document, in frames too. Answers what the preload gets; nothing where none may
 * run: in frames of a page, and in the empty document that comes before a page.
 */
export default function start(
  names: { send: string; receive: string },
  own: PageStart,
): PageRuntime | undefined {
  const globals = globalThis as unknown as Record<string, unknown>
  const send = globals[names.send] as ((text: string) => void) | undefined
  // The page must not find the way to the shell itself, only what its preload hands on.
  delete globals[names.send]
  const page = window.parent === window ? own : startOfView()
  const browserKeys = takeBrowserKeys({ isOwn: page?.kind === 'own' })
  if (!page) return void keepFromOpening()
  if (!send || location.protocol === 'about:' || location.protocol === 'chrome-error:') return

  const port = new Port(send)
  const receive = Object.assign(port.receive, { files: [] as File[], inputs: {} })
  Object.defineProperty(globals, names.receive, { value: receive, enumerable: false })
  watchDocument(port)
  replaceWindowCalls(port)
  replaceNotices(port, page.kind === 'own')
  offerEdits(port)
  offerFind(port)
  restCaret()
  port.open()
  const { id, kind, data } = page
  const { invoke, send: post, sendSync, on } = port
  const common = { id, kind, data, invoke, send: post, sendSync, on }
  if (kind === 'guest') {
    browserKeys.unused = ({ key, keyCode, ctrlKey, metaKey, altKey, shiftKey }) =>
      port.send('runtime:unusedKey', { key, keyCode, ctrlKey, metaKey, altKey, shiftKey })
  }
  if (kind !== 'own') {
    return {
      ...common,
      sendToHost: (channel, ...args) => port.send('runtime:toHost', channel, args),
      pathOfFile: () => '',
      pathsOfFiles: files => (kind === 'tab' ? askPaths(port, receive, files) : refuse()),
      fileOf: refuse,
      displayStream: refuse,
      sendLarge: refuse,
      createGuest: refuse,
    }
  }
  const webViews = new WebViews(port)
  catchNewWindows(port)
  stayAtHome(port)
  holdFocus()
  if (window.parent === window) {
    offerViews(port, webViews)
    offerMenus(port)
    offerPictures(port)
    matchBorder()
    askBeforeClosing(port)
  }
  if (location.pathname === emptyPage) return
  return {
    ...common,
    sendToHost: refuse,
    pathsOfFiles: refuse,
    ...createFiles(port, receive),
    displayStream: display => streamDisplay(port, display),
    sendLarge: new LargeRequests(port).send,
    createGuest: options => webViews.open(options),
  }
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

/**
 * A frame of a web page that opens a window must not keep hold of it: the browser would stop both until the shell
 * has looked at the new one.
 */
function keepFromOpening() {
  const open = window.open.bind(window)
  window.open = (url, name, features) => open(url, name, [features, 'noopener'].filter(Boolean).join())
}
