import { Crossing } from '#runtime/page/crossing'
import { type NoticeDesk, replaceNotices } from '#runtime/page/notices'

/** What the client's world does to the world of a web page's own code. */
const pageWorld = {
  /** On the page's `window`. */
  define: (members: object) => void Object.assign(window, members),
  replaceNotices: (desk: NoticeDesk) => replaceNotices(desk, false),
}
export type PageWorld = typeof pageWorld

/** Runs among a web page's own code, before it, in every document. */
export default function start() {
  if (window.parent === window) Crossing.ofPage(pageWorld)
  else keepFromOpening()
}

/**
 * A frame of a web page that opens a window must not keep hold of it: the browser would stop both until the shell
 * has looked at the new one.
 */
function keepFromOpening() {
  const open = window.open.bind(window)
  window.open = (url, name, features) => open(url, name, [features, 'noopener'].filter(Boolean).join())
}
