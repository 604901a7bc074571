import { $eventbus } from '#common/eventbus'
import { fieldsOf, givenFields, numberIn, recordsOf, textIn, textOf } from '#common/json'
import { laterChanges } from '#common/laterChanges'
import { logger } from '#common/logger'
import { storage, storageKeyStarts } from '#common/storage'
import { type ServiceError, isError, serviceApi } from '#http'
import type { DigitalAiAssistant } from '#http/pile'
import { KWIMCache } from '#im/cache'
import type { Push } from '#im/client'
import { useUserStore } from '#web/base'

const type = 'digitalAiAssistantDigest'

/** Whether the user may use the tenant's copilot assistants, and which ones stand in the list for the current space. */
let permissOfCopilot = false
const currentSpaceAss = new Set<string>()

/** What pushes have said of an assistant, as the service's list would. */
const changes = laterChanges<DigitalAiAssistant>(({ sysid }) => sysid)

const currentTenant = () => useUserStore().userInfo.tenant_id

function setStates(id: string, { isTop, isNoDisturb }: { isTop?: unknown; isNoDisturb?: unknown }) {
  const profiles = KWIMCache.getProfileManager()
  const isGiven = (value: unknown) => value !== undefined && value !== null
  if (isGiven(isTop)) profiles.setStickCache({ id, type, isStick: Boolean(isTop) })
  if (isGiven(isNoDisturb)) profiles.setMuteCache({ id, type, isMute: Boolean(isNoDisturb) })
}

function addAssistant(assistant: DigitalAiAssistant) {
  const { sysid: id, ctime, utime, seen, isTop = false, isNoDisturb = false } = assistant
  const { qz_id: spaceId, tenant_id: tenantId, qz_name: spaceName } = useUserStore().userInfo
  currentSpaceAss.add(id)
  KWIMCache.getDigestManager().updateCache({
    ...assistant,
    id,
    type,
    dateline: ctime || utime,
    unreadNum: seen ? 0 : 1,
    spaceInfo: { spaceId, tenantId, spaceName },
  })
  setStates(id, { isTop, isNoDisturb })
}

const knownKey = () => `${storageKeyStarts.copilots}${currentTenant()}_${useUserStore().userInfo.member_id}`

/** Those of the last time stand in the list from the start, in their places. */
export function showKnownAssistants() {
  const known = storage.get<DigitalAiAssistant[]>(knownKey(), [])
  known.forEach(addAssistant)
  // who was allowed to use them is so until the service says something else
  permissOfCopilot ||= known.length > 0
}

async function updateDigitalAiAssistants(): Promise<true | ServiceError> {
  const tenantId = currentTenant()
  const withLaterChanges = changes.begin()
  const reply = await serviceApi.pile.getDigitalAiAssistants({ tenantId })
  if (tenantId !== currentTenant()) return true
  if (isError(reply) || !reply) {
    const result = isError(reply) ? reply.response : reply
    logger.error({ message: '获取智能助手失败', extra: { param: { tenantId }, result } })
    return isError(reply) ? reply : true
  }
  if (Array.isArray(reply)) {
    const assistants = reply.map(withLaterChanges)
    assistants.forEach(addAssistant)
    storage.set(knownKey(), assistants)
  }
  return true
}

/** Takes the copilot assistants of the space that the user leaves, or may no longer see, out of the list. */
export async function removeAssistant(): Promise<void> {
  for (const id of currentSpaceAss) {
    logger.info({ message: '删除摘要入口', extra: { id } })
    KWIMCache.getDigestManager().removeCache(id)
  }
  currentSpaceAss.clear()
  permissOfCopilot = false
}

/**
 * Whether the user may use the copilot; with it come the tenant's assistants. Without an answer all stays as it is, and
 * there is something to ask again.
 */
export async function getCopilotPermission(): Promise<true | ServiceError> {
  const tenantId = currentTenant()
  const reply = await serviceApi.pile.getVpaOfDigestPms({ category: 'ai-copilot' })
  if (tenantId !== currentTenant()) return true
  if (isError(reply)) return reply
  permissOfCopilot = Boolean(reply?.update)
  if (permissOfCopilot) return updateDigitalAiAssistants()
  storage.remove(knownKey())
  await removeAssistant()
  return true
}

/** What the push says of the assistant's row in the list. */
function changeOf({ content, ...attributes }: Push['attributes']) {
  const { contentType, sender, name, avatar, seen, ctime, utime } = attributes
  const text = textOf(attributes.plainContent) || textOf(fieldsOf(recordsOf(content)[0]?.data).text)
  return {
    id: textOf(attributes.sysid) || textOf(fieldsOf(content).sysid),
    type,
    dateline: numberIn(ctime) || numberIn(utime),
    ...(seen !== undefined && seen !== null && { unreadNum: seen ? 0 : 1 }),
    ...(contentType === 'SETTING'
      ? { name: textIn(name), avatar: textIn(avatar) }
      : textOf(sender).startsWith('EC.') && { plainContent: text }),
  }
}

/** Something happened in the copilot, here or on another device. */
export async function processCopilotData(push: Push): Promise<void> {
  const { attributes } = push
  const { ytenantId: packetTenantId, contentType, clientType, seen } = attributes
  const tenantId = currentTenant()
  if (!packetTenantId || packetTenantId !== tenantId || !permissOfCopilot) {
    const extra = { packetTenantId, tenantId, permissOfCopilot }
    return logger.info({ message: '未更新数字助手摘要和转发透传', extra })
  }
  const change = changeOf(attributes)
  if (change.id) {
    const { id, dateline: ctime, ...said } = change
    const { isTop, isNoDisturb }: Push['attributes'] = contentType === 'SETTING' ? attributes : {}
    const withChange = changes.begin()
    changes.note(id, givenFields({ ...said, ctime, seen, isTop, isNoDisturb }) as Partial<DigitalAiAssistant>)
    storage.set(knownKey(), storage.get<DigitalAiAssistant[]>(knownKey(), []).map(withChange))
    const isUnknown = 'plainContent' in change && !KWIMCache.getAssistantManager().get(id)
    setStates(id, { isTop, isNoDisturb })
    KWIMCache.getDigestManager().updateCache(change)
    if (isUnknown) void updateDigitalAiAssistants()
  }
  if (clientType !== 'PC') $eventbus.$emit('transparentMessageToCopilot', push)
}
