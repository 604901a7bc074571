import type { Places, Point } from './layout'
import type { ShownEdge, ShownGraph } from './lists'

interface Line extends ShownEdge {
  path: string
  /** Where it can be read. */
  name?: Point & { text: string }
}

/** Between a node and what points to it. */
const gap = 4
/** A shorter line has no room for its name. */
const leastForName = 16
/** Parts of a line, beginning with the best for its name. */
const partsForName = [0.5, 0.35, 0.65, 0.2, 0.8]
/** Between a name's middle and a node, and between the middles of two names. */
const [nodeRoom, nameWidth, nameHeight] = [6, 24, 11]

/** Each relation as it is drawn. Its name stands beside nodes and other names, or stays away. */
export function linesOf({ nodes, edges }: ShownGraph, places: Places): Line[] {
  const radii = new Map(nodes.map(({ id, size }) => [id, size / 2 + gap]))
  const circles = nodes.flatMap(({ id, size }) => {
    const place = places[id]
    return place ? [{ x: place.x, y: place.y, reach: (size / 2 + gap + nodeRoom) ** 2 }] : []
  })
  const names: Point[] = []
  const isFree = (point: Point) =>
    circles.every(({ x, y, reach }) => (x - point.x) ** 2 + (y - point.y) ** 2 > reach) &&
    names.every(({ x, y }) => Math.abs(x - point.x) > nameWidth || Math.abs(y - point.y) > nameHeight)

  return edges.flatMap((edge): Line[] => {
    const [from, to] = [places[edge.source], places[edge.target]]
    if (!from || !to) return []
    const length = Math.hypot(to.x - from.x, to.y - from.y) || 1
    const along = { x: (to.x - from.x) / length, y: (to.y - from.y) / length }
    const [begin, end] = [radii.get(edge.source) ?? 0, length - (radii.get(edge.target) ?? 0)]
    const bend = edge.isCurved ? 24 : 0
    const at = (distance: number, aside = 0): Point => ({
      x: from.x + along.x * distance + along.y * aside,
      y: from.y + along.y * distance - along.x * aside,
    })

    const isLoop = edge.source === edge.target
    const [tip, middle] = [at(end), at(length / 2, bend)]
    const path = isLoop
      ? `M${from.x - 12} ${from.y - 26}c-30 -44 54 -44 24 0`
      : `M${from.x} ${from.y}Q${middle.x} ${middle.y} ${tip.x} ${tip.y}`
    const parts = end - begin > leastForName ? partsForName : []
    const place = isLoop
      ? { x: from.x, y: from.y - 62 }
      : parts.map(part => at(begin + (end - begin) * part, bend)).find(isFree)
    if (!edge.label || !place) return [{ ...edge, path }]
    names.push(place)
    return [{ ...edge, path, name: { text: edge.label, ...place } }]
  })
}
