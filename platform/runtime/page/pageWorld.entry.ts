import { Crossing } from '#runtime/page/crossing'
import { type NoticeDesk, replaceNotices } from '#runtime/page/notices'
import { createOpenCall, type KeepClick, type Open } from '#runtime/page/openCall'
import { OtherWindows, type WindowCalls, type WindowDesk } from '#runtime/page/otherWindows'
import type { WindowUse } from '#runtime/messageForm'
import { hearOpener } from '#runtime/page/writtenWindow'

let others: OtherWindows | undefined

/** What the client's world does to the world of a web page's own code. */
const pageWorld = {
  /** On the page's `window`. */
  define: (members: object) => void Object.assign(window, members),
  replaceNotices: (desk: NoticeDesk) => replaceNotices(desk, false),
  /** Once the client's own calls stand there: `open`, and those to the page that has opened this one. */
  connectWindows(keepClick: KeepClick, desk: WindowDesk, opener?: number) {
    others = new OtherWindows(desk)
    others.nameSources()
    window.open = createOpenCall(window.open.bind(window) as Open, keepClick, others)
    if (opener && window.opener) window.opener = others.openerAt(opener, window.opener as WindowCalls)
  },
  answer: (page: number, use: WindowUse) => others?.answer(page, use),
  windowLoaded: (page: number) => others?.loaded(page),
}
export type PageWorld = typeof pageWorld

/** Runs among a web page's own code, before it, in every document. */
export default function start() {
  if (window.parent !== window) return keepFromOpening()
  hearOpener()
  Crossing.ofPage(pageWorld)
}

/**
 * A frame of a web page that opens a window must not keep hold of it: the browser would stop both until the shell
 * has looked at the new one.
 */
function keepFromOpening() {
  const open = window.open.bind(window)
  const openFreely = (url: string, name?: string, features?: string) => {
    open(url, name, [features, 'noopener'].filter(Boolean).join())
    return null
  }
  window.open = createOpenCall(openFreely, () => go => go())
}
