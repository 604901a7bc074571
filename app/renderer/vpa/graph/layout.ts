import type { ShownGraph } from './lists'

export interface Point {
  x: number
  y: number
}
export type Places = Record<string, Point>
export interface Frame {
  width: number
  height: number
}

/** So few stand on a ring. */
const few = 10
/** A frame this wide has room for a larger one. */
const wide = 600
const onRing = (angle: number, radius: number): Point => {
  const radians = (angle * Math.PI) / 180
  return { x: -radius * Math.sin(radians), y: -radius * Math.cos(radians) }
}

/** The centre in the middle, the others around it; three stand in a triangle. */
function ring(ids: readonly string[], centre: string, step = 58): Places {
  const others = ids.filter(id => id !== centre)
  const members = ids.length === 3 ? [...others, centre] : others
  const radius = step / (2 * Math.sin(Math.PI / 10))
  const places = members.map((id, index) => [id, onRing((index * 360) / members.length, radius)])
  return { [centre]: { x: 0, y: 0 }, ...Object.fromEntries(places) }
}

/** Menus grow to the right: the root at the left, the children fanned out beside the centre. */
function fan(ids: readonly string[], root: string, centre: string): Places {
  const members = ids.filter(id => id !== root && id !== centre)
  const step = members.length === 2 ? 45 : 360 / Math.max(members.length, 1)
  const start = members.length % 2 ? 0 : -step / 2
  const angleOf = (index: number) => start + (index % 2 ? (step * (index + 1)) / 2 : (-step * index) / 2)
  const places = members.map((id, index) => [id, onRing(angleOf(index) - 90, 82)])
  return { [root]: { x: -150, y: 0 }, [centre]: { x: 0, y: 0 }, ...Object.fromEntries(places) }
}

/** `Math.hypot` takes ten times as long. */
const lengthOf = (x: number, y: number) => Math.sqrt(x * x + y * y)

/** What each pair of points does to one another; graphs of hundreds of nodes have many of them. */
function eachPair(
  points: readonly Point[],
  act: (one: Point, other: Point, index: number, at: number) => void,
) {
  for (let index = 0; index < points.length; index++) {
    for (let at = index + 1; at < points.length; at++) act(points[index]!, points[at]!, index, at)
  }
}

/** Lines pull, nodes push, and both calm down. Begins on a ring, so that the same graph always looks the same. */
function forces({ nodes, edges }: ShownGraph, centre: string): Point[] {
  const distance = 64
  const ids = nodes.map(({ id }) => id)
  const start = ring(ids, centre)
  const points = ids.map(id => ({ ...start[id]! }))
  const moves = points.map(() => ({ x: 0, y: 0 }))
  const push = (index: number, dx: number, dy: number, force: number) => {
    moves[index]!.x += dx * force
    moves[index]!.y += dy * force
  }
  const places = new Map(ids.map((id, index) => [id, index]))
  const lines = edges
    .map(({ source, target }) => [places.get(source) ?? -1, places.get(target) ?? -1] as const)
    .filter(([from, to]) => from >= 0 && to >= 0 && from !== to)
  const fixed = places.get(centre)
  const rounds = 300
  for (let round = 0; round < rounds; round++) {
    for (const [index, { x, y }] of points.entries()) {
      moves[index]!.x = -x * 0.02
      moves[index]!.y = -y * 0.02
    }
    eachPair(points, (one, other, index, at) => {
      const [dx, dy] = [one.x - other.x || 0.1, one.y - other.y || 0.1]
      const force = distance ** 2 / (dx * dx + dy * dy)
      push(index, dx, dy, force)
      push(at, dx, dy, -force)
    })
    for (const [from, to] of lines) {
      const [dx, dy] = [points[from]!.x - points[to]!.x, points[from]!.y - points[to]!.y]
      const force = lengthOf(dx, dy) / distance
      push(from, dx, dy, -force)
      push(to, dx, dy, force)
    }
    const heat = 30 * (1 - round / rounds)
    for (const [index, { x, y }] of moves.entries()) {
      if (index === fixed) continue
      const step = Math.min(heat / (lengthOf(x, y) || 1), 1)
      points[index]!.x += x * step
      points[index]!.y += y * step
    }
  }
  return points
}

/** Between the middles of two nodes. */
const [least, most] = [76, 150]

/** Takes the frame's shape, so that no part of it stays empty and names can be read. */
function fill(points: readonly Point[], { width, height }: Frame): Point[] {
  const room = Math.min(Math.max(Math.sqrt((width * height) / points.length) * 0.9, least), most)
  const scale = Math.max(1, (room / 0.9) * Math.sqrt(points.length / (width * height)))
  const [right, bottom] = [(width * scale) / 2 - 34, (height * scale) / 2 - 34]
  const farthest = (axis: keyof Point) => Math.max(...points.map(point => Math.abs(point[axis])), 1)
  const [stretchX, stretchY] = [right / farthest('x'), bottom / farthest('y')]
  const spread = points.map(({ x, y }) => ({ x: x * stretchX, y: y * stretchY }))
  const within = (value: number, limit: number) => Math.min(Math.max(value, -limit), limit)
  for (let round = 0; round < 300; round++) {
    eachPair(spread, (one, other) => {
      const [dx, dy] = [one.x - other.x || 0.1, one.y - other.y || 0.1]
      const distance = lengthOf(dx, dy)
      if (distance >= room) return
      const push = (room - distance) / distance / 4
      one.x = within(one.x + dx * push, right)
      one.y = within(one.y + dy * push, bottom)
      other.x = within(other.x - dx * push, right)
      other.y = within(other.y - dy * push, bottom)
    })
  }
  return spread
}

export function placesOf(graph: ShownGraph, frame: Frame): Places {
  const ids = graph.nodes.map(({ id }) => id)
  const centre = graph.nodes.find(({ isCentre }) => isCentre)?.id ?? ids[0]
  if (centre === undefined) return {}
  const root = graph.nodes.find(({ isRoot }) => isRoot)?.id
  if (ids.length >= few) {
    const points = fill(forces(graph, centre), frame)
    return Object.fromEntries(ids.map((id, index) => [id, points[index]!]))
  }
  if (root && root !== centre) return fan(ids, root, centre)
  return ring(ids, centre, frame.width > wide ? 110 : undefined)
}

/** The whole of a drawing, with its outermost nodes. */
export function fitting(places: Places, { width, height }: Frame): { middle: Point; scale: number } {
  const edgesOf = (axis: keyof Point) => {
    const values = Object.values(places).map(place => place[axis])
    return [Math.min(...values, 0), Math.max(...values, 0)] as const
  }
  const [[left, right], [top, bottom]] = [edgesOf('x'), edgesOf('y')]
  return {
    middle: { x: (left + right) / 2, y: (top + bottom) / 2 },
    scale: Math.min(width / (right - left + 72), height / (bottom - top + 72), 1),
  }
}
