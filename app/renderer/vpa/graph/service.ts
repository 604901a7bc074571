import { type Fields, fieldsOf, fromJson, isRecord, numberIn, own, recordsOf, textOf } from '#common/json'
import { initParam } from '../container/initParam'
import { ask } from '../http'

export interface GraphNode extends Fields {
  id: string
  name: string
  tableId: string
  property: Fields[]
  /** 0: the user may not open it. */
  authFlag?: number
}

export interface GraphRelation {
  id: string
  sourceId: string
  targetId: string
  name: string
}

/** What a table's nodes look like. */
interface NodeStyle {
  type: string
  color: string
  textColor: string
  /** Each node brings its own colour. */
  isOwnColour: boolean
  /** The columns whose value is the address of a page. */
  links: readonly string[]
}

export interface GraphDefinition {
  /** A tree of menus, drawn in colours of its own. */
  isMenu: boolean
  /** A report, which the company shows on big screens. */
  isForScreen: boolean
  nodes: Readonly<Record<string, NodeStyle>>
}
export type Definitions = Readonly<Record<string, GraphDefinition>>

export interface GraphGroup {
  appId: string
  intention: string
  answers: { name: string; tableId: string }[]
  /** Which attributes were asked for. */
  attributes: string[]
  hits: { key: string; keys: string[]; nodes: GraphNode[]; relations: GraphRelation[] }[]
  hasMore: boolean
}

export interface GraphPlace {
  kgid: string
  /** The id stands for several graphs. */
  syct: boolean
}

const base = () => `${initParam.juvHost}/ombra-aip-service/kg`

async function call(method: 'GET' | 'POST', path: string, values: Fields) {
  const given = Object.entries(values).map(([name, value]) => [name, textOf(value) || String(value)])
  const query =
    method === 'GET' ? `?${new URLSearchParams(Object.fromEntries(given) as Record<string, string>)}` : ''
  const reply = fieldsOf(
    await ask({
      url: `${base()}/${path}${query}`,
      method,
      headers: { vlt_access_token: initParam.vltAccessToken },
      ...(method === 'POST' && { body: values }),
    }),
  )
  if (textOf(reply.status) !== '1') throw new Error(textOf(reply.msg) || textOf(reply.message))
  return reply.result
}

const place = ({ kgid, syct }: GraphPlace) => (syct ? { syncreticCode: kgid } : { appId: kgid })

const linkModes = ['thirdUrl', 'link', 'serviceCode']
const linksOf = (definition: Fields) =>
  recordsOf(definition.property)
    .filter(({ viewRule }) => {
      const { showMode, linkJump } = fieldsOf(viewRule)
      return linkModes.includes(textOf(showMode)) && Number(linkJump) === 1
    })
    .map(({ columnId }) => textOf(columnId))

function styleOf(definition: Fields): NodeStyle {
  const { color, textColor, colorType } = fieldsOf(definition.viewConfig)
  return {
    type: textOf(definition.type),
    color: textOf(color),
    textColor: textOf(textColor),
    isOwnColour: colorType === 'nodeData',
    links: linksOf(definition),
  }
}

/** How the graphs behind an id are drawn. */
export async function fetchDefinitions(graph: GraphPlace): Promise<Definitions> {
  const result = fieldsOf(await call('GET', 'graph/atlas/query/defin', { ...place(graph), isMobile: true }))
  return Object.fromEntries(
    Object.entries(fieldsOf(result.data)).map(([id, definition]) => {
      const { graphTheme, node } = fieldsOf(definition)
      const nodes = recordsOf(node).map(table => [textOf(table.tableId), styleOf(table)])
      const isMenu = graphTheme === 'INTELLI_MENU'
      const isForScreen = graphTheme === 'REPORT' && Boolean(result.canCtrlLarge)
      return [id, { isMenu, isForScreen, nodes: Object.fromEntries(nodes) }]
    }),
  )
}

const nodeOf = (node: Fields): GraphNode => ({
  ...node,
  id: textOf(node.id),
  name: textOf(node.name),
  tableId: textOf(node.tableId),
  property: recordsOf(node.property),
  authFlag: numberIn(node.authFlag),
})

const relationOf = ({ id, sourceId, targetId, name }: Fields): GraphRelation => ({
  id: textOf(id),
  sourceId: textOf(sourceId),
  targetId: textOf(targetId),
  name: textOf(name),
})

const texts = (list: unknown): string[] => (Array.isArray(list) ? list.map(textOf) : [])

function groupOf(group: Fields, limit: number): GraphGroup {
  const intention = textOf(group.intention)
  return {
    appId: textOf(group.appId),
    intention,
    answers: recordsOf(group.answers).map(({ name, tableId }) => ({
      name: textOf(name),
      tableId: textOf(tableId),
    })),
    attributes: intention === 'FIND_NODE_ATTR' ? [textOf(group.nextKey)] : texts(group.attrs),
    hits: recordsOf(group.data).map(({ key, keys, node, relation }) => ({
      key: textOf(key),
      keys: texts(keys),
      nodes: recordsOf(node).map(nodeOf),
      relations: recordsOf(relation).map(relationOf),
    })),
    hasMore: intention === 'NONE' && (numberIn(group.totalData) ?? 0) > limit,
  }
}

/** The keyword, or the hits that an analysis of the question has found already. */
export function readKeyword(keyword: string): { query: string; hits: Fields[] } {
  const list: unknown = keyword.startsWith('[') ? fromJson(keyword) : undefined
  const hits = recordsOf(list)
  const [first] = hits
  const query = first?.text ? textOf(first.resolved_text) || textOf(first.text) : keyword
  return { query, hits }
}

const hitOf = ({ confidenceValue = '', hitType = '', nodeId = '', score = 0, bill_no }: Fields) => ({
  confidenceValue,
  hitType,
  nodeId,
  score,
  bill_no,
})

/** So many nodes answer a question at most. */
export const most = 16

export async function searchGraph(graph: GraphPlace, keyword: string): Promise<GraphGroup[]> {
  const { query, hits } = readKeyword(keyword)
  const result = await call('POST', 'graph/atlas/kqa/query', {
    ...place(graph),
    query,
    returnNum: hits.length ? null : most,
    level: 2,
    direction: null,
    calSubCount: 0,
    limitType: 'vpa',
    isMobile: 1,
    ...(hits.length && { algoRetList: hits.map(hitOf) }),
  })
  const { groupedData, limitData } = isRecord(result) ? result : {}
  return recordsOf(groupedData).map(group => groupOf(group, numberIn(limitData) ?? 0))
}

/** Has the big screen in the room show a page. */
export const sendToScreen = (order: Fields) => call('POST', 'common/sendLargeOrder', order)

/** The value of a node's column. */
export function columnOf({ property }: GraphNode, name: string): string {
  const found = property.find(({ columnName }) => columnName === name)
  return textOf(fieldsOf(found?.value).value)
}

export const styleIn = (definition: GraphDefinition | undefined, tableId: string) =>
  own(definition?.nodes ?? {}, tableId)

/** The whole graph on a page of the service. The question is written into its address twice over. */
export function pageOf({ kgid, syct }: GraphPlace, appId: string, keyword: string): string {
  const search = encodeURIComponent(encodeURIComponent(readKeyword(keyword).query))
  const path = `mobile/front/${syct ? 'syctsearch' : 'search'}/${encodeURIComponent(kgid)}`
  return `${base()}/${path}?dcjudge=&activeAppId=${encodeURIComponent(appId)}&search=${search}&fromType=pemmoMobile`
}
