/*
 * Speaks to the graph service and turns its loose replies into typed nodes, relations and groups.
 * The exported requests build their parameters and go through call, which uses send and turns a
 * refusal into an error. An Access carries the base address and the page's own ways to send, and
 * is passed in with each request.
 */
import {
  type Fields,
  fieldsOf,
  fromJson,
  givenFields,
  isRecord,
  numberIn,
  recordsOf,
  textOf,
} from '#common/json'
import { initParam } from '../container/initParam'
import { ask } from '../http'
import { atService, isServiceAddress } from '../serviceAddress'
import type { GraphInputs } from './inputs'
import { type Workbench, languageNumber } from './workbench'

/**
 * Fields beside the named ones are kept as the service sent them; propertyRows reads
 * searchByKeyword from there.
 */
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

export interface GraphGroup {
  appId: string
  intention: string
  answers: { name: string; tableId: string }[]
  /** Which attributes were asked for. */
  attributes: string[]
  /**
   * key names a centre of the picture. pictureOf turns to keys only when no hit it is given has a
   * key.
   */
  hits: { key: string; keys: string[]; nodes: GraphNode[]; relations: GraphRelation[] }[]
  hasMore: boolean
}

/** The assistant's own page stands around the graph, and not one of the portal. */
export const isInAssistant = () => Boolean(initParam.juvHost)

export const getKGBaseUrl = () => 'ombra-aip-service/kg'

/** Ends in no slash. */
export function baseOf({ requestBase, dcjudge }: GraphInputs, { juvHost }: Workbench = {}): string {
  const base = requestBase || `/${getKGBaseUrl()}`
  if (isInAssistant()) return atService(base, initParam.juvHost)
  // The workbench's host is put in front only when dcjudge is set and there is such a host. A
  // requestBase that is a full address keeps its own host, because new URL then ignores the second
  // argument.
  if (!dcjudge || !juvHost) return base
  return new URL(base, `${juvHost.replace(/\/$/, '')}/`).href
}

export type Access = Pick<GraphInputs, 'getRequestHeader' | 'requestFun'> & { base: string }

function send(
  { base, getRequestHeader, requestFun }: Access,
  method: 'GET' | 'POST',
  path: string,
  param: Fields,
) {
  const url = `${base}/${path}`
  // The page's own requestFun gets the bare parameters and takes over entirely: the query, headers
  // and body below are not made for it.
  if (requestFun) return requestFun({ method, url, param })
  const isOfAssistant = isInAssistant()
  const query = { ...(method === 'GET' && givenFields(param)), ...(!isOfAssistant && { isAjax: 1 }) }
  const texts = Object.entries(query).map(([name, value]) => [name, String(value)])
  const search = new URLSearchParams(Object.fromEntries(texts) as Record<string, string>).toString()
  // The token goes out only from the assistant and to addresses that isServiceAddress accepts. The
  // page's headers are spread last, so they win over a token of the same name.
  return ask({
    url: search ? `${url}?${search}` : url,
    method,
    headers: {
      ...(isOfAssistant && isServiceAddress(url) && { vlt_access_token: initParam.vltAccessToken }),
      ...getRequestHeader?.(),
    },
    ...(method === 'POST' && { body: param }),
  })
}

/** The service says no, and why. */
export class GraphRefusal extends Error {}

/**
 * A reply whose status is not 1 throws a GraphRefusal with the service's words, msg before
 * message. What send itself throws passes through unchanged, so callers can tell a refusal from a
 * failed request by its class.
 */
async function call(...request: Parameters<typeof send>): Promise<unknown> {
  const reply = fieldsOf(await send(...request))
  if (textOf(reply.status) !== '1') throw new GraphRefusal(textOf(reply.msg) || textOf(reply.message))
  return reply.result
}

const codesOf = (kgid: string, isMerged: boolean) => (isMerged ? { syncreticCode: kgid } : { appId: kgid })

/** How the graphs behind an id are drawn. */
export function askDefinitions(access: Access, inputs: GraphInputs, kgid: string, isMerged: boolean) {
  const { graphFlag, graphCode, tenantId, searchType, screenButton } = inputs
  if (graphFlag)
    return call(access, 'POST', 'graph/external/electricdoc/tabledefine', { graphCode, tenantId })
  // A mix search names both codes, whatever isMerged says; otherwise kgid goes out under just one
  // of the two.
  const codes = searchType === 'mix' ? { syncreticCode: 'vpa', appId: kgid } : codesOf(kgid, isMerged)
  const isMobile = isInAssistant() || Boolean(screenButton)
  return call(access, 'GET', 'graph/atlas/query/defin', { ...codes, isMobile })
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

/**
 * hasMore needs the intention NONE and a total above the limit: 30 found with a limit of 20 gives
 * true, 20 gives false. With the default of Infinity it is false for any total.
 */
export function groupOf(group: Fields, limit = Infinity): GraphGroup {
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
  // Only a keyword that begins with [ is read as JSON. A list whose first hit has the text A and
  // the resolved_text B gives the query B along with the hits; if the first has no text, the whole
  // keyword stays the query.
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

export async function searchGraph(
  access: Access,
  inputs: GraphInputs,
  kgid: string,
  isMerged: boolean,
  { appmenuCodeList, menuCode }: Workbench = {},
): Promise<GraphGroup[]> {
  const { graphFlag, graphCode, ids = [], tenantId, level = -1, max = -1, limitType = 'vpa' } = inputs
  if (graphFlag) {
    const param = { graphCode, ids, tenantId, level }
    return recordsOf(await call(access, 'POST', 'graph/external/electricdoc/show', param)).map(group =>
      groupOf(group),
    )
  }
  // Hits found already are sent along as algoRetList, and returnNum is then null, as it is for a
  // max of -1. The menu codes go out only with such hits.
  const { query, hits } = readKeyword(inputs.keyword ?? '')
  const result = await call(access, 'POST', 'graph/atlas/kqa/query', {
    ...codesOf(kgid, isMerged),
    query,
    returnNum: hits.length || max === -1 ? null : max,
    level,
    direction: null,
    calSubCount: 0,
    limitType,
    isMobile: Number(isInAssistant()),
    ...(hits.length && { algoRetList: hits.map(hitOf), appmenuCodeList, menuCode }),
    multiNum: await languageNumber(),
  })
  // Without a limitData the limit is 0, so any positive total of a NONE group counts as more.
  const { groupedData, limitData } = isRecord(result) ? result : {}
  return recordsOf(groupedData).map(group => groupOf(group, numberIn(limitData) ?? 0))
}

/** Where a node's link leads in truth, and what opens it. */
export async function askAddress(access: Access, param: Fields) {
  const { targetUrl, openWay, serviceCode } = fieldsOf(
    await call(access, 'POST', 'common/decodeLogin', param),
  )
  return {
    address: textOf(targetUrl),
    isForWorkbench: openWay === 'DOV',
    serviceCode: textOf(serviceCode),
  }
}

/** What hangs below a node of a menu. */
export async function askChildren(access: Access, appId: string, { id, name }: GraphNode) {
  const param = { appId, nodeId: id, nodeName: name, level: 1, direction: 'DOWN', isMobile: 0 }
  const multiNum = await languageNumber()
  // Only the first record is read; an empty reply gives empty lists and no error.
  const [found] = recordsOf(await call(access, 'GET', 'graph/atlas/query/single', { ...param, multiNum }))
  return {
    nodes: recordsOf(found?.node).map(nodeOf),
    relations: recordsOf(found?.relation).map(relationOf),
  }
}

/** Has the big screen in the room show a page. */
export const sendToScreen = (access: Access, order: Fields) =>
  call(access, 'POST', 'common/sendLargeOrder', order)

/** The value of a node's column. */
export function columnOf({ property }: GraphNode, name: string): string {
  // Matches columnName, not the shown name, and takes the first match. Callers take an empty text
  // for no value.
  const found = property.find(({ columnName }) => columnName === name)
  return textOf(fieldsOf(found?.value).value)
}
