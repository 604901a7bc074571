import { onActivated, onScopeDispose, ref, watch } from 'vue'
import { $eventbus } from '#common/eventbus'
import { whenIdle } from '#common/idle'
import { isClaw } from '#common/ids'
import { textOf } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'
import { type Peer, KWIMCache } from '#im/cache'
import { IMGroup } from '#im/cache/groups/group'
import { IMRoster } from '#im/cache/rosters/roster'
import { follow, useBusEvents } from '#web/base'
import { saveRecentUseItem } from '#web/shared/recentUse'
import { useOnScreen } from '#web/shared/onScreen'
import type { OpenChat } from './openChat'

export const refreshWorkStatus = (ids: string[]): void =>
  void pageActions
    .refreshWorkStatus(ids)
    .catch((error: unknown) => logger.warn({ message: '更新工作状态失败', extra: { error } }))

/** The user sees what others urge him to read, as long as the conversation is on the screen. */
function useUrgentMessages(openChat: () => OpenChat | undefined): () => void {
  const isOnScreen = useOnScreen()

  function markUrgentMessageRead(): void {
    const { id, type } = openChat() ?? {}
    if (!isOnScreen() || !id || (type !== 'chat' && type !== 'groupchat')) return
    KWIMCache.getMessageManager()
      .markUrgentMessageRead({ type, chatId: id })
      .catch((error: unknown) => logger.error({ message: '消息加急已读失败', extra: { error } }))
  }

  onActivated(markUrgentMessageRead)
  useBusEvents({
    onBedingMsg: ({ oppositeId }) => void (oppositeId === openChat()?.id && markUrgentMessageRead()),
  })
  return markUrgentMessageRead
}

/** For the list of what the user opened last. */
function rememberUse({ id, type, entity }: OpenChat): void {
  if (type === 'chat' || type === 'groupchat')
    void saveRecentUseItem({ item: { id, type, name: entity?.name } })
}

/** Groups of the enterprise may belong to another tenant than the user works for. */
export function tenantOf(entity?: Peer): string | undefined {
  const isTenants = entity instanceof IMGroup && entity.isTenantGroup()
  return isTenants ? entity.ytenantId : vuexBridge.getTenantId()
}

/** Messages can be taken back for as long as their tenant says. */
async function loadRevokeInterval(tenantId?: string): Promise<void> {
  const { INTERVAL } = KWIMCache.getConfig().REVOKE
  if (!tenantId || Object.hasOwn(INTERVAL, tenantId)) return
  const reply = await serviceApi.pile.getTenantRevokeInterval({ tenantId })
  if (!isError(reply)) INTERVAL[tenantId] = reply.msgRecallTime * 1000
  else logger.warn({ message: '获取租户消息撤回时间配置失败', extra: { tenantId, reason: reply.message } })
}

const clawNotices: Record<string, string> = {
  disabled: '该机器人已停用，当前会话仅支持查看历史消息',
  deleted: '该机器人已删除，当前会话仅支持查看历史消息',
  offline: '该机器人已离线，请检查服务端配置',
}

/** Why a robot cannot answer; empty when it can, and when nobody knows. */
async function loadClawNotice(id: string): Promise<string> {
  if (!isClaw(id)) return ''
  const reply = await serviceApi.claw.getClawStatus({ clawId: id })
  return isError(reply) ? '' : lang(clawNotices[textOf(reply.status).toLowerCase()] ?? '')
}

/** Whether this contact may be written to is not known yet. */
const isUnchecked = (entity?: Peer) =>
  entity instanceof IMRoster && entity.subscription !== 'both' && entity.hasCommonTenant === undefined

/** Looks up what belongs to the open conversation, once its messages are there: they come first. */
export function useConversationInfo(openChat: () => OpenChat | undefined) {
  const clawStatusNotice = ref('')
  const entity = () => follow(openChat()?.entity)
  const markUrgentMessageRead = useUrgentMessages(openChat)

  async function lookUp(chat: OpenChat): Promise<void> {
    markUrgentMessageRead()
    rememberUse(chat)
    if (chat.entity instanceof IMRoster) refreshWorkStatus([chat.id])
    const notice = await loadClawNotice(chat.id)
    if (openChat() === chat) clawStatusNotice.value = notice
  }

  let stopWaiting = () => {}
  onScopeDispose(() => stopWaiting())
  watch(openChat, chat => {
    clawStatusNotice.value = ''
    stopWaiting()
    if (chat) stopWaiting = whenIdle(() => void lookUp(chat))
  })
  // with each opening, since the service may have been out of reach at the last one
  watch(
    [openChat, () => tenantOf(entity())],
    ([chat, tenantId]) => void (chat && loadRevokeInterval(tenantId)),
  )
  watch(
    () => isUnchecked(entity()) && openChat()?.id,
    id => id && $eventbus.$emit('checkUserHasCommonTenant', id),
  )
  return { clawStatusNotice }
}
