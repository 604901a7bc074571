/** In ms. What the page changes so shortly before a press, nobody has seen when he made up his mind. */
const unseen = 350
/** In ms. A pointer that jumps, as that of a pen or a program, comes for what lies there now. */
const shortest = 100
/** In ms. Who moves again after it has set out for something else. */
const rest = 200
/** In ms. */
const pause = 100
/** In ms, by each row: to look at a long list costs more, and is done less often. */
const pauseByRow = 0.5

const rows = '[role=option], [role=tab], [role=treeitem], li, article, [data-id]'

interface Point {
  x: number
  y: number
}

export const isWithin = ({ left, right, top, bottom }: DOMRect, { x, y }: Point): boolean =>
  x >= left && x <= right && y >= top && y <= bottom

/** Its rows may stand in boxes of their own. What covers the page has other ones. */
const listOf = (row: Element) => row.parentElement?.parentElement

/** Where the rows of all lists lay when the hand set out for one of them. */
export function followRows() {
  let views: { time: number; places: Map<Element, DOMRect> }[] = []
  let next = -Infinity
  let setOutAt = -Infinity
  let movedAt = -Infinity

  return {
    move(time: number) {
      if (time - movedAt > rest) setOutAt = time
      movedAt = time
    },
    remember(time: number) {
      if (time < next) return
      const places = new Map<Element, DOMRect>()
      for (const row of document.querySelectorAll(rows)) places.set(row, row.getBoundingClientRect())
      views = [...views.slice(-4), { time, places }]
      next = time + Math.max(pause, places.size * pauseByRow)
    },
    /** The user moves them himself until then. */
    forget(until: number) {
      views = []
      next = until
    },
    /** The row for which another one has come there since the hand set out. */
    formerAt(point: Point, now: Element, time: number) {
      if (time - setOutAt < shortest) return undefined
      const row = now.closest(rows)
      const places = (views.findLast(view => time - view.time > unseen) ?? views[0])?.places
      const place = row && places?.get(row)
      if (!row || !places || (place && isWithin(place, point))) return undefined
      const isFormer = ([other, its]: [Element, DOMRect]) =>
        listOf(other) === listOf(row) && isWithin(its, point)
      return [...places].findLast(isFormer)
    },
  }
}
