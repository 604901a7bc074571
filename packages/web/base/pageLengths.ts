/**
 * The shell enlarges an own page by its style. Events and rectangles then come in lengths of the window, while styles,
 * scroll positions and the `client…` and `offset…` fields keep the page's own.
 */
const zoom = () => document.documentElement.currentCSSZoom || 1

/** A length or place of the window, in the page's own pixels. */
export const inPage = (length: number): number => length / zoom()

/** The other way, for a place that is handed on like that of an event. */
export const inWindow = (length: number): number => length * zoom()

/** Where the element lies, in the page's own pixels. */
export function pageRect(element: Element) {
  const { left, top, right, bottom, width, height } = element.getBoundingClientRect()
  return {
    left: inPage(left),
    top: inPage(top),
    right: inPage(right),
    bottom: inPage(bottom),
    width: inPage(width),
    height: inPage(height),
  }
}

export const pageSize = () => ({ width: inPage(innerWidth), height: inPage(innerHeight) })
