import type { GraphDefinition } from './definitions'
import { linkOf } from './openNode'
import type { GraphResultEntry } from './results'
import type { GraphNode } from './service'

/** A node whose page a big screen can show. */
export interface ScreenPage {
  node: GraphNode
  address: string
}

export function screenPageOf(node: GraphNode, definition?: GraphDefinition): ScreenPage | undefined {
  const link = linkOf(node, definition)
  return link && { node, address: link.address }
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
