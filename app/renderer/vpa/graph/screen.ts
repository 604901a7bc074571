import { fieldsOf, textOf } from '#common/json'
import { targetOf } from './openNode'
import { type GraphResultEntry } from './results'
import { type GraphDefinition, type GraphNode, styleIn } from './service'

/** A node whose page a big screen can show. */
export interface ScreenPage {
  node: GraphNode
  address: string
}

/** People and menus have none; other nodes have one if just one of their columns leads to a page. */
export function screenPageOf(node: GraphNode, definition?: GraphDefinition): ScreenPage | undefined {
  if (targetOf(node)) return undefined
  const links = styleIn(definition, node.tableId)?.links ?? []
  const addresses = node.property
    .filter(({ columnId }) => links.includes(textOf(columnId)))
    .map(({ value }) => textOf(fieldsOf(value).value))
    .filter(Boolean)
  const [address] = addresses
  return address && addresses.length === 1 ? { node, address } : undefined
}

/** What a screen shows of a report: its centre, or else the first node at its end. */
export function screenOf(entry: GraphResultEntry, definition?: GraphDefinition): ScreenPage | undefined {
  if (!definition?.isForScreen || entry.intention !== 'NONE') return undefined
  const sources = new Set(entry.relations.map(({ sourceId }) => sourceId))
  const ends = entry.relations.map(({ targetId }) => targetId).filter(id => !sources.has(id))
  for (const id of [...entry.centres, ...ends]) {
    const node = entry.nodes.find(one => one.id === id)
    const page = node && screenPageOf(node, definition)
    if (page) return page
  }
  return undefined
}
