import { type ShownGraph } from './lists'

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

/** Lines pull, nodes push, and both calm down. Begins on a ring, so that the same graph always looks the same. */
function forces({ nodes, edges }: ShownGraph, centre: string): Places {
  const distance = 64
  const places = ring(
    nodes.map(({ id }) => id),
    centre,
  )
  const rounds = 300
  for (let round = 0; round < rounds; round++) {
    const moves = new Map(nodes.map(({ id }) => [id, { x: 0, y: 0 }]))
    const push = (id: string, dx: number, dy: number, force: number) => {
      const move = moves.get(id)
      if (!move) return
      move.x += dx * force
      move.y += dy * force
    }
    for (const [index, { id }] of nodes.entries()) {
      const one = places[id]!
      push(id, -one.x, -one.y, 0.02)
      for (const { id: other } of nodes.slice(index + 1)) {
        const [dx, dy] = [one.x - places[other]!.x || 0.1, one.y - places[other]!.y || 0.1]
        const force = distance ** 2 / (dx * dx + dy * dy)
        push(id, dx, dy, force)
        push(other, -dx, -dy, force)
      }
    }
    for (const { source, target } of edges) {
      const [one, other] = [places[source], places[target]]
      if (!one || !other || source === target) continue
      const [dx, dy] = [one.x - other.x, one.y - other.y]
      const force = Math.hypot(dx, dy) / distance
      push(source, -dx, -dy, force)
      push(target, dx, dy, force)
    }
    const heat = 30 * (1 - round / rounds)
    for (const [id, { x, y }] of moves) {
      if (id === centre) continue
      const step = Math.min(heat / (Math.hypot(x, y) || 1), 1)
      places[id] = { x: places[id]!.x + x * step, y: places[id]!.y + y * step }
    }
  }
  return places
}

/** Between the middles of two nodes. */
const [least, most] = [76, 150]

/** Takes the frame's shape, so that no part of it stays empty and names can be read. */
function fill(places: Places, { width, height }: Frame): Places {
  const points = Object.values(places)
  const room = Math.min(Math.max(Math.sqrt((width * height) / points.length) * 0.9, least), most)
  const scale = Math.max(1, (room / 0.9) * Math.sqrt(points.length / (width * height)))
  const [right, bottom] = [(width * scale) / 2 - 34, (height * scale) / 2 - 34]
  const farthest = (axis: keyof Point) => Math.max(...points.map(point => Math.abs(point[axis])), 1)
  const [stretchX, stretchY] = [right / farthest('x'), bottom / farthest('y')]
  const spread = points.map(({ x, y }) => ({ x: x * stretchX, y: y * stretchY }))
  const within = (value: number, limit: number) => Math.min(Math.max(value, -limit), limit)
  for (let round = 0; round < 300; round++) {
    for (const [index, one] of spread.entries()) {
      for (const other of spread.slice(index + 1)) {
        const [dx, dy] = [one.x - other.x || 0.1, one.y - other.y || 0.1]
        const distance = Math.hypot(dx, dy)
        if (distance >= room) continue
        const push = (room - distance) / distance / 4
        Object.assign(one, { x: within(one.x + dx * push, right), y: within(one.y + dy * push, bottom) })
        Object.assign(other, {
          x: within(other.x - dx * push, right),
          y: within(other.y - dy * push, bottom),
        })
      }
    }
  }
  return Object.fromEntries(Object.keys(places).map((id, index) => [id, spread[index]!]))
}

export function placesOf(graph: ShownGraph, frame: Frame): Places {
  const ids = graph.nodes.map(({ id }) => id)
  const centre = graph.nodes.find(({ isCentre }) => isCentre)?.id ?? ids[0]
  if (centre === undefined) return {}
  const root = graph.nodes.find(({ isRoot }) => isRoot)?.id
  if (ids.length >= few) return fill(forces(graph, centre), frame)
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
