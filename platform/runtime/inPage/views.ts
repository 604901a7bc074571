import type { PageStart, ViewPlace } from '#runtime/messages/messageForm'
import { layer } from '#runtime/inPage/layer'
import type { Port } from '#runtime/inPage/port'
import type { ViewElements } from '#runtime/inPage/viewElements'

declare global {
  interface Element {
    /** What the runtime of an own view starts with. Set before its frame loads. */
    runtimeStart?: PageStart
  }
}

/** The views that the shell lays over this window. */
export function offerViews(port: Port, elements: ViewElements) {
  const views = new Map<string, HTMLElement>()

  const place = (token: string, { bounds, right, bottom, visible, level }: ViewPlace) => {
    const view = views.get(token)
    if (!view) return
    const { x, y, width, height } = bounds
    view.style.cssText = `position:absolute;border:0;pointer-events:auto;left:${x}px;top:${y}px;
      width:${right === undefined ? `${width}px` : `calc(100% - ${x + right}px)`};
      height:${bottom === undefined ? `${height}px` : `calc(100% - ${y + bottom}px)`};
      z-index:${level};${visible ? '' : 'visibility:hidden;pointer-events:none'}`
    // those that wait without a size for their use are no stop of the Tab key
    if (right === undefined && !width) view.tabIndex = -1
    else view.removeAttribute('tabindex')
  }

  const add = async (token: string, view: HTMLElement, where: ViewPlace) => {
    views.set(token, view)
    place(token, where)
    const root = await layer()
    root.append(view)
  }

  port.offer({
    addWebView: (token: string, partition: string, where: ViewPlace) =>
      add(token, elements.make(token, partition), where),
    addOwnView(token: string, where: ViewPlace) {
      const frame = document.createElement('iframe')
      frame.name = token
      return add(token, frame, where)
    },
    loadOwnView(token: string, url: string, start: PageStart) {
      const frame = views.get(token) as HTMLIFrameElement
      frame.runtimeStart = start
      frame.src = url
    },
    placeView: place,
    removeView(token: string) {
      views.get(token)?.remove()
      views.delete(token)
    },
  })
}
