import { initParam } from '../container/initParam'
import { type GraphNode, columnOf } from './service'

/** What a node stands for: a person, an application, a page. */
export type NodeTarget = { userId: string } | { serviceCode: string } | { url: string }

const isWeb = (address: string) => /^https?:\/\//i.test(address) && URL.canParse(address)

function menuTarget(node: GraphNode): NodeTarget | undefined {
  const [kind, serviceCode, address] = ['kg_node_type', 'kg_service_code', 'app_url'].map(name =>
    columnOf(node, name),
  ) as [string, string, string]
  if (kind === 'navigate') {
    const code = columnOf(node, 'redirect_code')
    return ['1', '2', '3'].includes(columnOf(node, 'menu_type')) && code ? { serviceCode: code } : undefined
  }
  const isService = ['scene', 'web_service', 'mobile_service', 'mobile_page'].includes(kind)
  if (!isService || node.authFlag === 0) return undefined
  if (kind === 'mobile_page' && address) {
    return { url: isWeb(address) ? address : `${initParam.juvHost}/${address.replace(/^\/+/, '')}` }
  }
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
