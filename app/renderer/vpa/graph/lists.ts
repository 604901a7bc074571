/*
 * Turns the nodes and relations of a result into circles and lines with text, size and colour, but
 * without positions. `graphOf` chooses between two ways: menus are coloured by their depth and
 * page through their children, other graphs take colours from the definition and are cut at a
 * maximum. Both merge relations with `edgesOf`, drop lines whose ends are not drawn, and may add a
 * sign for more. Nothing is remembered between calls; the page turned to and the limits come in
 * through `Shown`.
 */
import { numberIn } from '#common/json'
import { pageText } from '../pageText'
import { type GraphDefinition, styleIn } from './definitions'
import type { GraphResultEntry } from './results'
import { type GraphNode, columnOf } from './service'

/**
 * `size` is the diameter, which the drawing of lines halves to end at the rim. The layout takes
 * its middle from `isCentre` and its left end from `isRoot`.
 */
export interface ShownNode {
  id: string
  /** None for the sign that there are more. */
  node?: GraphNode
  /** Of a menu's further children: whose they are. */
  moreOf?: string
  lines: string[]
  size: number
  fill: string
  text: string
  isCentre: boolean
  /** Menus are pale until they are chosen. */
  isPale: boolean
  isRoot: boolean
  /** More hangs below it than is drawn. */
  canUnfold?: boolean
}

export interface ShownEdge {
  id: string
  source: string
  target: string
  label: string
  colour: string
  isDashed: boolean
  /** Another one runs the other way. */
  isCurved: boolean
}

export interface ShownGraph {
  nodes: ShownNode[]
  edges: ShownEdge[]
}

/**
 * Stands alone as an id in plain graphs. In menus it follows the parent's id, because several
 * menus may each need a sign and ids must differ.
 */
export const moreId = '__morenode'
const [defaultColour, edgeColour] = ['#043A93', '#B0C0D0']

/** Menus by their place in the tree: colour, colour of the text, size. */
const menuColor = {
  root: ['#FB6832', '#981F00', 54],
  first: ['#32C5FB', '#05A2AF', 48],
  deep: ['#9A32FB', '#6C00A0', 40],
  disabled: ['#897CA6', '#897CA6', 40],
  more: ['#8CA9FF', '#86A0B4', 40],
} as const
type MenuKind = keyof typeof menuColor

/** At most two lines that fit into a circle. */
export function getLabelName(name: string, fontSize: number): string[] {
  // Splits by code points, so that a character outside the basic plane is not cut in half.
  const signs = Array.from(name)
  const isSmall = fontSize === 10
  if (signs.length <= (isSmall ? 3 : 4)) return [name]
  const isLatin = (sign = '') => /[a-z]/i.test(sign)
  // Five signs split 2 and 3. Otherwise the first line takes three, or two where a Latin word
  // begins at the third sign: at size 12, 项目ABCDE becomes 项目 and ABCD... with the dots for the
  // seventh sign.
  const first = signs.length === 5 || (!isLatin(signs[1]) && isLatin(signs[2])) ? 2 : 3
  const longest = isSmall ? 5 : 6
  const rest = signs.slice(first, longest).join('') + (signs.length > longest ? '...' : '')
  return [signs.slice(0, first).join(''), rest]
}

/** Of each pair of nodes one line is drawn, with the names of all. */
function edgesOf(relations: GraphResultEntry['relations']) {
  const pairs = new Map<string, { id: string; source: string; target: string; names: Set<string> }>()
  for (const { id, sourceId: source, targetId: target, name } of relations) {
    // The key is ordered, so A to B and B to A remain two lines. JSON keeps pairs apart whatever
    // signs the ids contain.
    const key = JSON.stringify([source, target])
    // The line keeps the id of the first relation of its pair; later ones add only their names,
    // and the set drops repeated ones.
    const pair = pairs.get(key) ?? { id, source, target, names: new Set() }
    pairs.set(key, pair)
    if (name) pair.names.add(name)
  }
  // A loop is its own reverse and would find itself in the map, hence the second condition for
  // `isCurved`.
  return [...pairs.values()].map(({ names, ...edge }) => ({
    ...edge,
    label: [...names].join(),
    isCurved: pairs.has(JSON.stringify([edge.target, edge.source])) && edge.source !== edge.target,
  }))
}

export interface Shown {
  /** How far the children of each menu were turned. */
  pages?: Readonly<Record<string, number>>
  /** So many nodes at most; -1 for all. */
  max?: number
  /** The names of the relations stay away. */
  isBare?: boolean
  /** Nodes offer what hangs below them. */
  canUnfold?: boolean
}

function plainGraph(
  entry: GraphResultEntry,
  { max: most = -1, isBare }: Shown,
  definition?: GraphDefinition,
): ShownGraph {
  const isCentre = (id: string) => entry.centres.includes(id)
  const centres = entry.nodes.filter(({ id }) => isCentre(id))
  const others = entry.nodes.filter(({ id }) => !isCentre(id))
  // Reaching the limit counts as a cut, since the sign takes a place as well. With 20 and one
  // centre, 18 others follow and the sign makes 20. Centres all stay, even if they alone exceed
  // the limit.
  const isCut = most !== -1 && entry.nodes.length >= most
  const shown = isCut ? [...centres, ...others.slice(0, Math.max(most - centres.length - 1, 0))] : entry.nodes

  const nodes: ShownNode[] = shown.map(node => {
    const style = styleIn(definition, node.tableId)
    const own = typeof node.color === 'string' ? node.color : ''
    // With `isOwnColour` the node's colour goes before the definition's, otherwise after it. Empty
    // strings fall through to the next choice, so `||` is needed here.
    const fill = (style?.isOwnColour ? own || style.color : style?.color || own) || defaultColour
    const ownText = typeof node.textColor === 'string' ? node.textColor : ''
    return {
      id: node.id,
      node,
      lines: getLabelName(node.name, 12),
      size: isCentre(node.id) ? 64 : 56,
      fill,
      text: (style?.isOwnColour ? ownText : style?.textColor) || '#fff',
      isCentre: isCentre(node.id),
      isPale: false,
      isRoot: false,
    }
  })
  const ids = new Set(shown.map(({ id }) => id))
  const edges = edgesOf(entry.relations)
    .filter(({ source, target }) => ids.has(source) && ids.has(target))
    .map(edge => ({ ...edge, label: isBare ? '' : edge.label, colour: edgeColour, isDashed: false }))
  // The sign also appears without a cut when the result itself says that there is more.
  if (!isCut && !entry.hasMore) return { nodes, edges }

  const sign = { lines: [pageText('更多')], size: 56, fill: '#CDD9E6', text: '#505766' }
  const flags = { isCentre: false, isPale: false, isRoot: false }
  // The sign hangs on the first centre. Without any centre the source is empty, and a line without
  // a placed source is not drawn.
  const link = { source: entry.centres[0] ?? '', target: moreId, label: '', colour: edgeColour }
  return {
    nodes: [...nodes, { id: moreId, ...sign, ...flags }],
    edges: [...edges, { id: 'morenoderel', ...link, isDashed: false, isCurved: false }],
  }
}

/** A page or service of the mobile client, and no whole application. */
const isPage = (node: GraphNode) =>
  ['mobile_page', 'mobile_service'].includes(columnOf(node, 'kg_node_type')) &&
  !columnOf(node, 'application_id')

/** So many children of a menu stand around it; the others come page by page. */
const mostChildren = 9

function menuGraph(entry: GraphResultEntry, { pages = {}, canUnfold }: Shown): ShownGraph {
  const edges = edgesOf(entry.relations)
  const [sources, targets] = [
    new Set(edges.map(edge => edge.source)),
    new Set(edges.map(edge => edge.target)),
  ]
  // A menu without relations is no root, because a root needs at least one child.
  const isRoot = (id: string) => sources.has(id) && !targets.has(id)
  const isDeep = (id: string) => edges.some(edge => edge.target === id && !isRoot(edge.source))
  const isCentre = (id: string) => entry.centres.includes(id)
  // Centres and their parents are never paged away, or the chosen menu could lose its link to the
  // tree.
  const fixed = new Set([
    ...entry.centres,
    ...edges.filter(edge => isCentre(edge.target)).map(edge => edge.source),
  ])

  const hidden = new Set<string>()
  const signs: { parent: string }[] = []
  for (const parent of sources) {
    const children = [...new Set(edges.filter(edge => edge.source === parent).map(edge => edge.target))]
    if (children.length < mostChildren) continue
    const free = children.filter(id => !fixed.has(id))
    // Seven children are shown per page, less the fixed ones, but at least one. Of 12 children
    // with one fixed, 11 are free and 6 are shown at a time.
    const size = Math.max(mostChildren - 2 - (children.length - free.length), 1)
    const start = ((pages[parent] ?? 0) * size) % free.length
    // The doubled list lets a page run past the end: page 1 of those 11 starts at 6 and shows 6 to
    // 10, then 0 again.
    const shown = new Set([...free, ...free].slice(start, start + size))
    for (const id of free) if (!shown.has(id)) hidden.add(id)
    signs.push({ parent })
  }

  // The order matters: a menu without permission looks disabled wherever it stands. Any child of a
  // non-root counts as deep, and so does a page that is the only node.
  const kindOf = (node: GraphNode): MenuKind => {
    if (node.authFlag === 0) return 'disabled'
    if (isRoot(node.id)) return 'root'
    return isDeep(node.id) || (entry.nodes.length === 1 && isPage(node)) ? 'deep' : 'first'
  }
  const nodes = entry.nodes
    .filter(({ id }) => !hidden.has(id))
    .map((node): ShownNode => {
      const [fill, text, size] = menuColor[kindOf(node)]
      // The smallest circles have the smaller font, and so shorter lines.
      const lines = getLabelName(node.name, size === 40 ? 10 : 12)
      const flags = { isCentre: isCentre(node.id), isPale: !isCentre(node.id), isRoot: isRoot(node.id) }
      // Counts all relations of the result, also to children on other pages, so paging alone never
      // makes a menu look unfoldable.
      const children = entry.relations.filter(({ sourceId }) => sourceId === node.id).length
      const hasMore = canUnfold && (numberIn(node.subCount) ?? 0) > children
      const colours = { fill, text: isCentre(node.id) ? '#fff' : text }
      return { id: node.id, node, lines, size, ...colours, ...flags, canUnfold: hasMore }
    })
  // Holds drawn nodes only, so it serves both to drop lines to hidden children and to give each
  // line its parent's colour.
  const colourOf = new Map(nodes.map(({ id, fill }) => [id, fill]))
  const lines = edges
    .filter(({ source, target }) => colourOf.has(source) && colourOf.has(target))
    .map(edge => ({ ...edge, label: '', colour: colourOf.get(edge.source) ?? edgeColour, isDashed: true }))

  const [fill, text, size] = menuColor.more
  const flags = { isCentre: false, isPale: true, isRoot: false }
  return {
    nodes: [
      ...nodes,
      ...signs.map(({ parent }) => ({
        id: parent + moreId,
        moreOf: parent,
        lines: [pageText('更多')],
        size,
        fill,
        text,
        ...flags,
      })),
    ],
    edges: [
      ...lines,
      ...signs.map(({ parent }) => ({
        id: `${parent}__morenoderel`,
        source: parent,
        target: parent + moreId,
        label: '',
        colour: fill,
        isDashed: true,
        isCurved: false,
      })),
    ],
  }
}

/** What is drawn of a result. */
export const graphOf = (
  entry: GraphResultEntry,
  definition: GraphDefinition | undefined,
  shown: Shown = {},
): ShownGraph => (definition?.isMenu ? menuGraph(entry, shown) : plainGraph(entry, shown, definition))
