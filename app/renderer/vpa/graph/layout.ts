import { type ShownGraph } from './lists'

export interface Point {
  x: number
  y: number
}
export type Places = Record<string, Point>

/** So few stand on a ring. */
const few = 10
const onRing = (angle: number, radius: number): Point => {
  const radians = (angle * Math.PI) / 180
  return { x: -radius * Math.sin(radians), y: -radius * Math.cos(radians) }
}

/** The centre in the middle, the others around it; three stand in a triangle. */
function ring(ids: readonly string[], centre: string): Places {
  const others = ids.filter(id => id !== centre)
  const members = ids.length === 3 ? [...others, centre] : others
  const radius = 58 / (2 * Math.sin(Math.PI / 10))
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

export function placesOf(graph: ShownGraph): Places {
  const ids = graph.nodes.map(({ id }) => id)
  const centre = graph.nodes.find(({ isCentre }) => isCentre)?.id ?? ids[0]
  if (centre === undefined) return {}
  const root = graph.nodes.find(({ isRoot }) => isRoot)?.id
  if (ids.length >= few) return forces(graph, centre)
  return root && root !== centre ? fan(ids, root, centre) : ring(ids, centre)
}
