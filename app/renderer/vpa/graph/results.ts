import { textOf, fieldsOf } from '#common/json'
import { type Definitions, type GraphGroup, type GraphNode, type GraphRelation } from './service'

/** One picture: what the centre is, and what stands around it. */
export interface GraphResultEntry {
  appId: string
  intention: string
  answers: GraphGroup['answers']
  /** What was asked of a node: names and values. */
  attrAnswers: { name: string; value: string }[]
  centres: string[]
  /** The one node that answers, if there is but one. */
  hit?: string
  nodes: GraphNode[]
  relations: GraphRelation[]
  hasMore: boolean
}

const byId = <Item extends { id: string }>(items: readonly Item[]): Item[] =>
  [...new Map(items.toReversed().map(item => [item.id, item])).values()].toReversed()

const attributeIntents = ['FIND_NODE_ATTR', 'FIND_NODE_DEFINE_ATTRS']

function entryOf(group: GraphGroup, hits: GraphGroup['hits']): GraphResultEntry | undefined {
  const nodes = byId(hits.flatMap(hit => hit.nodes))
  if (!nodes.length) return undefined
  const ids = new Set(nodes.map(({ id }) => id))
  const keys = hits.map(({ key }) => key).filter(Boolean)
  const centres = [...new Set(keys.length ? keys : hits.flatMap(hit => hit.keys))].filter(id => ids.has(id))
  const relations = byId(hits.flatMap(hit => hit.relations)).filter(
    ({ sourceId, targetId }) => ids.has(sourceId) && ids.has(targetId),
  )
  const isForAttributes = attributeIntents.includes(group.intention)
  const asked = isForAttributes ? nodes.find(({ id }) => id === centres[0])?.property : undefined
  if (isForAttributes && !asked?.length) return undefined
  const attrAnswers = (asked ?? [])
    .map(({ name, value }) => ({ name: textOf(name), value: textOf(fieldsOf(value).value) }))
    .filter(({ name, value }) => value && group.attributes.includes(name))
  const { appId, intention, answers, hasMore } = group
  return {
    appId,
    intention,
    answers,
    attrAnswers,
    centres: centres.length ? centres : [nodes[0]!.id],
    hit: centres.length === 1 ? centres[0] : undefined,
    nodes,
    relations,
    hasMore,
  }
}

/** The hits of a group make one picture; in trees of menus each has its own. */
export const resultsOf = (groups: readonly GraphGroup[], definitions: Definitions): GraphResultEntry[] =>
  groups
    .flatMap(group =>
      definitions[group.appId]?.isMenu
        ? group.hits.map(hit => entryOf(group, [hit]))
        : [entryOf(group, group.hits)],
    )
    .filter(entry => entry !== undefined)

/** Those who answer a question, so that the next one may speak of them. */
export const personsIn = (groups: readonly GraphGroup[], definitions: Definitions): string[] =>
  groups
    .filter(({ intention }) => intention !== 'NONE')
    .flatMap(({ appId, answers }) =>
      answers
        .filter(({ tableId }) => definitions[appId]?.nodes[tableId]?.type === 'user')
        .map(({ name }) => name),
    )
