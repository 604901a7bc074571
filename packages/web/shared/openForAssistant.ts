import { numberIn } from '#common/json'
import { pageActions } from '#common/pageActions'
import { vuexBridge } from '#common/vuexBridge'
import { tenantDataCenterUrl } from '#http'
import { getSsoUrl } from '#http/ssoUrl'
import { openBesideChat } from './openBesideChat'

/** How assistants say where an address is to open. Any other number leaves it to the user's setting. */
export const assistantOpenType = { builtInBrowser: 2, besideChat: 3 } as const

interface AssistantLink {
  url: string
  pcOpenType?: unknown
  /** By default the user's own. */
  tenantId?: string
  /** One of the service's applications: the user is signed on there whatever its host. */
  isApplication?: boolean
}

/** Opens what an assistant leads to, signed on where that succeeds. */
export async function openForAssistant({ url, pcOpenType, tenantId, isApplication }: AssistantLink) {
  const tenant = tenantId || vuexBridge.getTenantId() || ''
  const target = tenantDataCenterUrl(url, tenant)
  const address = await getSsoUrl({ url: target, tenantId: tenant, isApplication })
  const openType = numberIn(pcOpenType)
  if (openType === assistantOpenType.besideChat) return openBesideChat({ url: address })
  const use = openType === assistantOpenType.builtInBrowser ? 'internalBrowser' : undefined
  await pageActions.openLink({ url: address, use, partition: `persist:${tenant}` })
}
