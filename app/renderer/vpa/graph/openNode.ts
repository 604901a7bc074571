/*
 * Works out from a node's columns what a click on it can lead to, without opening anything itself.
 * targetOf takes a user id first and then the menu columns, while linkOf searches the columns for
 * a link only when targetOf finds nothing, so a node has a target or a link and not both. actionOf
 * turns a target into the action and data for the page around the graph.
 */
import { fieldsOf, textOf } from '#common/json'
import { initParam } from '../container/initParam'
import { type GraphDefinition, styleIn } from './definitions'
import type { GraphEvent } from './inputs'
import { type GraphNode, columnOf } from './service'

/** What a node stands for: a person, an application, a page. */
export type NodeTarget = { userId: string } | { serviceCode: string } | { url: string }

const isWeb = (address: string) => /^https?:\/\//i.test(address) && URL.canParse(address)

/**
 * Only an authFlag of 0 closes a node; a missing flag leaves it open. Kinds other than navigate
 * and the four services have no target.
 */
function menuTarget(node: GraphNode): NodeTarget | undefined {
  if (node.authFlag === 0) return undefined
  const [kind, serviceCode, address] = ['kg_node_type', 'kg_service_code', 'app_url'].map(name =>
    columnOf(node, name),
  ) as [string, string, string]
  if (kind === 'navigate') {
    const code = columnOf(node, 'redirect_code')
    return ['1', '2', '3'].includes(columnOf(node, 'menu_type')) && code ? { serviceCode: code } : undefined
  }
  const isService = ['scene', 'web_service', 'mobile_service', 'mobile_page'].includes(kind)
  if (!isService) return undefined
  // This comes before the service code, so a mobile page with an address opens by it. With juvHost
  // H, //a/b becomes H/a/b.
  if (kind === 'mobile_page' && address) {
    return {
      url: isWeb(address) ? address : `${initParam.juvHost ?? ''}/${address.replace(/^\/+/, '')}`,
    }
  }
  // Here a web address goes before the service code; for the remaining nodes the code goes first
  // and the address is the fallback.
  const isPage =
    (kind === 'mobile_service' && !columnOf(node, 'application_id')) ||
    columnOf(node, 'tem_web_type') === 'form_approval'
  if (isPage && isWeb(address)) return { url: address }
  if (serviceCode) return { serviceCode }
  return isWeb(address) ? { url: address } : undefined
}

export function targetOf(node: GraphNode): NodeTarget | undefined {
  const userId = columnOf(node, 'user_id')
  return userId ? { userId } : menuTarget(node)
}

/** How the page around a graph hears of it. */
export function actionOf(target?: NodeTarget): NonNullable<GraphEvent['appParams']> {
  if (!target) return {}
  if ('userId' in target) return { action: 'kg_contact', data: target }
  const action = 'serviceCode' in target ? 'robot_open_origin_app' : 'robot_open_web_app'
  return { action, data: target }
}

/** What a column leads to, and how it is opened. */
export interface NodeLink {
  address: string
  name: string
  mode: string
}

const linkModes = ['thirdUrl', 'link', 'serviceCode']

/** People and menus have none; other nodes have one if just one of their columns leads to a page. */
export function linkOf(node: GraphNode, definition?: GraphDefinition): NodeLink | undefined {
  if (targetOf(node)) return undefined
  const columns = styleIn(definition, node.tableId)?.columns ?? {}
  const links = node.property.flatMap(({ columnId, name, value }) => {
    const rule = columns[textOf(columnId)]
    const address = textOf(fieldsOf(value).value)
    return rule?.jump === 1 && linkModes.includes(rule.showMode) && address
      ? [{ address, name: textOf(name), mode: rule.showMode }]
      : []
  })
  // Two matching columns give undefined just as none does, since nothing here ranks one above the
  // other.
  return links.length === 1 ? links[0] : undefined
}
