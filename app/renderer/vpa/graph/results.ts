import { fieldsOf, textOf } from '#common/json'
import type { Definitions } from './definitions'
import type { GraphGroup, GraphNode, GraphRelation } from './service'

/** One picture: what the centre is, and what stands around it. */
export interface GraphResultEntry {
  appId: string
  intention: string
  answers: GraphGroup['answers']
  /** Which attributes were asked for. */
  attributes: readonly string[]
  /** What was asked of a node: names and values. */
  attrAnswers: { name: string; value: string }[]
  centres: string[]
  /** The one node that answers, if there is but one. */
  hit?: string
  nodes: GraphNode[]
  relations: GraphRelation[]
  hasMore: boolean
}

export const byId = <Item extends { id: string }>(items: readonly Item[]): Item[] =>
  [...new Map(items.toReversed().map(item => [item.id, item])).values()].toReversed()

const attributeIntents = ['FIND_NODE_ATTR', 'FIND_NODE_DEFINE_ATTRS']

function pictureOf(group: GraphGroup, hits: GraphGroup['hits']): GraphResultEntry {
  const nodes = byId(hits.flatMap(hit => hit.nodes))
  const ids = new Set(nodes.map(({ id }) => id))
  const keys = hits.map(({ key }) => key).filter(Boolean)
  const centres = [...new Set(keys.length ? keys : hits.flatMap(hit => hit.keys))].filter(id => ids.has(id))
  const relations = byId(hits.flatMap(hit => hit.relations)).filter(
    ({ sourceId, targetId }) => ids.has(sourceId) && ids.has(targetId),
  )
  const { appId, intention, answers, attributes, hasMore } = group
  return {
    appId,
    intention,
    answers,
    attributes,
    attrAnswers: [],
    centres,
    hit: centres.length === 1 ? centres[0] : undefined,
    nodes,
    relations,
    hasMore,
  }
}

/** A picture has a centre, be it the first node. */
const centred = (picture: GraphResultEntry): GraphResultEntry =>
  picture.centres.length ? picture : { ...picture, centres: picture.nodes.slice(0, 1).map(({ id }) => id) }

/** A question for attributes is answered by their values, or not at all. */
function answered(picture: GraphResultEntry): GraphResultEntry | undefined {
  if (!attributeIntents.includes(picture.intention)) return picture
  const asked = picture.nodes.find(({ id }) => id === picture.centres[0])?.property
  if (!asked?.length) return undefined
  const attrAnswers = asked
    .map(({ name, value }) => ({ name: textOf(name), value: textOf(fieldsOf(value).value) }))
    .filter(({ name, value }) => value && picture.attributes.includes(name))
  return { ...picture, attrAnswers }
}

/** The hits of a group make one picture; in trees of menus each has its own. */
export const resultsOf = (groups: readonly GraphGroup[], definitions: Definitions): GraphResultEntry[] =>
  groups
    .flatMap(group =>
      definitions[group.appId]?.isMenu
        ? group.hits.map(hit => pictureOf(group, [hit]))
        : [pictureOf(group, group.hits)],
    )
    .filter(({ nodes }) => nodes.length)
    .map(answered)
    .filter(entry => entry !== undefined)
    .map(centred)

/** What a page has brought along: one picture for each group. Where nothing was found, it is an empty one. */
export const picturesOf = (groups: readonly GraphGroup[]): GraphResultEntry[] =>
  groups
    .map(group => centred(pictureOf({ ...group, hasMore: false }, group.hits)))
    .filter((picture, index) => picture.nodes.length || !groups[index]!.hits.length)

/** Those who answer a question, so that the next one may speak of them. */
export const personsIn = (groups: readonly GraphGroup[], definitions: Definitions): string[] =>
  groups
    .filter(({ intention }) => intention !== 'NONE')
    .flatMap(({ appId, answers }) =>
      answers
        .filter(({ tableId }) => definitions[appId]?.nodes[tableId]?.type === 'user')
        .map(({ name }) => name),
    )
