import { type Fields, readFields, textOf } from '#common/json'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { vuexBridge } from '#common/vuexBridge'
import { appConfig } from '#common/appConfig'
import { tenantDataCenterUrl } from '#http'
import { isWebAddress } from '#http/address'
import { clientCertify } from '#http/clientCertify'
import { getSsoUrl } from '#http/ssoUrl'
import { KWIMCache } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import { openBesideChat } from '../openBesideChat'
import { addressValues, placeOf } from './addressValues'
import { openAddress } from '#common/openAddress'

/** Such an address stands beside the chat, whatever else is said of it. */
const besideMark = 'type=pcOpen'

const isTrue = (value: unknown) => String(value) === 'true'

/** The user's space of a tenant. */
const spaceOf = (tenantId: string) =>
  KWIMCache.getDigestManager().spaceList.array.find(space => String(space.tenantId) === tenantId)?.id

interface Opening {
  url: string
  /** The address before the sign-in. */
  originUrl?: string
  partition?: string
}

/** Beside the chat, in the built-in browser, or where the user's setting wants links. */
async function open({ url, originUrl, partition }: Opening, { openType, sideBarWidth }: Fields) {
  const origin = originUrl ?? url
  const address = openAddress(url)
  if (!address) return logger.warn({ message: '卡片地址类型不支持打开' })
  if (isWebAddress(address) && (String(openType) === '4' || origin.includes(besideMark))) {
    return openBesideChat({ url: origin, width: textOf(sideBarWidth) || undefined })
  }
  const browser = String(openType) === '2' ? ({ use: 'internalBrowser', safeCheck: true } as const) : {}
  await pageActions.openLink({ originUrl, partition, ...browser, url: address }).catch(() => {})
}

/** Whether the user is signed in there, and for which tenant; nothing where the card does not say. */
function loginOf({ selfLogin }: Fields, tenantId: string): { tenantId: string; isWanted: boolean } {
  const { flag, tenantId: named, enableCurrentTenantFirst } = readFields(selfLogin)
  if (!selfLogin) return { tenantId, isWanted: true }
  if (!isTrue(flag)) return { tenantId, isWanted: false }
  const current = isTrue(enableCurrentTenantFirst) ? vuexBridge.getTenantId() : ''
  return { tenantId: textOf(named) || current || '', isWanted: true }
}

/** Opens what a card, one of its buttons or a reminder leads to, signed in where that is wanted. */
export async function openH5Detail(record: Fields, message?: IMMessage): Promise<void> {
  const address = textOf(record.webUrl) || textOf(record.url)
  if (!address) return
  const pcOpen = readFields(record.pcOpen)
  const login = loginOf(pcOpen, textOf(record.tenantId))
  const space = login.tenantId ? spaceOf(login.tenantId) : undefined
  const fill = async (place: { tenantId?: string; qzId?: string }, whole = address) =>
    (await clientCertify.replaceSomeParams(whole, addressValues(message, place))) ?? whole

  if (!login.isWanted) return open({ url: await fill({ tenantId: login.tenantId }) }, pcOpen)
  if (login.tenantId && !space) {
    const extra = { cardTenant: login.tenantId }
    logger.info({ message: '业务卡片点击跳转，当前人租户不包含此卡片所传租户', extra })
    return open({ url: await fill({ tenantId: login.tenantId }) }, pcOpen)
  }
  const own = placeOf(message)
  const tenantId = login.tenantId || own.tenantId || vuexBridge.getTenantId() || ''
  const qzId = space || (!login.tenantId && own.qzId) || vuexBridge.getLogonUser()?.qz_id
  // any other scheme is refused in the end, and must not become a path here
  if (!isWebAddress(address) && /^[a-z][\w+.-]*:/i.test(address)) return open({ url: address }, pcOpen)
  const path = isWebAddress(address) ? address : address.replace('${domain.url}', appConfig.dovHost)
  // Only a whole address tells whether the user's tokens may go there.
  const originUrl = await fill({ tenantId, qzId }, tenantDataCenterUrl(path, tenantId))
  const partition = `persist:${tenantId}`
  return open({ url: await getSsoUrl({ url: originUrl, tenantId }), originUrl, partition }, pcOpen)
}
