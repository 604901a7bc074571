import { computed, ref, shallowRef } from 'vue'
import type { UrgentTarget } from '#common/events/chatPanels'
import { isRobot } from '#common/ids'
import { fieldsOf } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { reportUsage } from '#common/shell'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'
import { KWIMCache } from '#im/cache'
import type { IMGroup } from '#im/cache/groups/group'
import type { IMGroupMember } from '#im/cache/groups/groupMember'
import type { IMMessage } from '#im/cache/messages/message'
import { ask } from '#im/client'
import { Toast, oneAtATime } from '#web/base'
import { isUndone, reasonOf, tellReason } from '#web/shared/reasonOf'
import { wholeGroup } from '../members/wholeGroup'

export const mostReceivers = 100
const mostCalls = 20

export const ways = { app: '应用内加急', appAndMsg: '应用内+短信', appAndPhone: '应用内+电话' }
export type Way = keyof typeof ways
const usage = { app: 'urgentWithinTheApp', appAndMsg: 'inAppAndSmsUrgent', appAndPhone: 'InAppPhoneUrgent' }

const initialOf = (id: string) => KWIMCache.getRosterManager().get(id)?.initial ?? ''
const byInitial = (ids: readonly string[]) =>
  ids.toSorted((one, other) => {
    const [first, second] = [initialOf(one), initialOf(other)]
    return first < second ? -1 : Number(first > second)
  })

/** Who has been mentioned and has not read the message yet. */
const unreadOf = (message?: IMMessage) =>
  new Promise<string[]>(done => {
    if (!message?.readStatus?.unReadCount) return done([])
    KWIMCache.getMessageManager().getMessageReadMem({
      id: message.id,
      success: () => done(byInitial((message.readStatus?.unReadList ?? []).map(({ id }) => id))),
      error(error) {
        logger.error({ message: '查询已读未读失败', extra: { error } })
        done([])
      },
    })
  })

/** Urges others to read a message: in their clients, and by a text message or a call where the company pays for it. */
export function useUrging(target: UrgentTarget, closed: () => void) {
  const { type, entityId, messageId: packetId, sessionVersion = 0 } = target
  const group = type === 'groupchat' ? KWIMCache.getGroupManager().get(entityId) : undefined
  const tenantId = group?.ytenantId || group?.space?.tenantId || vuexBridge.getTenantId()
  const rights = fieldsOf(target.urgentPermissOpt)

  const way = ref<Way>('app')
  const receivers = ref<string[]>(type === 'chat' ? [...(target.default ?? [])] : [])
  const choosable = shallowRef<IMGroupMember[]>([])
  const balance = ref(0)
  /** Whom the message can reach is not known. */
  const hasFailed = ref(false)

  async function loadBalance() {
    const reply = await serviceApi.ding.getSMSCount({ tenantId })
    if (isError(reply)) logger.error({ message: '查询短信余额失败', extra: { res: reply } })
    balance.value = isError(reply) ? Infinity : reply.SMSCount || 0
  }

  async function loadReceivers(from: IMGroup) {
    hasFailed.value = false
    await wholeGroup(from)
    const { id, array, gid } = from
    const me = KWIMCache.chat.getUserID()
    const members = new Map(array.map(member => [member.id, member]))
    const ids = byInitial([...members.keys()].filter(member => member !== me && !isRobot(member)))
    const [unread, reachable] = await Promise.all([
      unreadOf(KWIMCache.getMessageManager().get(packetId)),
      serviceApi.ding.filterCannotDing({
        imGroupId: id,
        memberIdList: ids,
        ...(from.isCompanyGroup() ? { gid } : {}),
      }),
    ])
    if (isError(reachable)) return void (hasFailed.value = true)
    const canBeReached = (member: string) => reachable?.[member] === true
    choosable.value = ids.filter(canBeReached).map(member => members.get(member)!)
    const candidates = unread.filter(canBeReached)
    receivers.value = candidates.slice(0, mostReceivers)
    if (candidates.length > mostReceivers) {
      Toast(lang('已为您自动选择@且未读的前<%=count%>名用户', { count: mostReceivers }))
    } else if (candidates.length) Toast(lang('已为您自动选择@且未读的用户'))
  }

  void loadBalance()
  const load = () => void (group && loadReceivers(group))
  load()

  /** Why it cannot be sent that way. */
  const alert = computed(() => {
    if (way.value === 'appAndMsg') {
      if (!rights.hasUrgentSMSPermiss) {
        return lang('暂无短信权限，请联系企业管理员进行授权，或使用应用内加急功能')
      }
      if (receivers.value.length > balance.value) {
        return lang('短信余额不足，请联系企业管理员进行增购，或使用应用内加急功能')
      }
    }
    if (way.value !== 'appAndPhone') return ''
    if (!rights.hasUrgentPhoneCallPermiss) {
      return lang('暂无电话权限，请联系企业管理员进行授权，或使用应用内加急功能')
    }
    return receivers.value.length > mostCalls
      ? lang('电话加急不得超过<%=count%>人，请重新选择', { count: mostCalls })
      : ''
  })

  const request = (ids: string[]) =>
    ask(KWIMCache.getMessageManager().urgentMessage, {
      reqParams: {
        type,
        chatId: entityId,
        packetId,
        sessionVersion,
        ...(type === 'groupchat' ? { dingUserIds: ids } : {}),
      },
    })

  /** When the message was urged last. */
  const urgedAt = () => KWIMCache.getMessageManager().get(packetId)?.urgentInfo?.dingTs

  async function urge(ids: string[]) {
    const before = urgedAt()
    try {
      await request(ids)
    } catch (error) {
      // a second time would ring once more for everybody
      if (await isUndone(() => urgedAt() !== before)) throw error
    }
  }

  /** Why the company's text messages or calls did not go out. */
  async function refusalOf(chosen: Way, ids: string[]): Promise<string> {
    if (chosen === 'app') return ''
    const { urgentMsgBySMS, urgentMsgByPhoneCall } = serviceApi.ding
    const reply = await (chosen === 'appAndMsg'
      ? urgentMsgBySMS({ tenantId, memberIdList: ids })
      : urgentMsgByPhoneCall({ phoneType: 1, tenantId, memberIdList: ids }))
    return isError(reply) ? reasonOf(reply) || lang('应用内加急成功，其他方式发送失败') : ''
  }

  const [urgeAll, isSending] = oneAtATime(async () => {
    const ids = receivers.value.slice(0, mostReceivers)
    reportUsage({ dtxt: `korvane_im_${usage[way.value]}` })
    try {
      await urge(ids)
      Toast((await refusalOf(way.value, ids)) || lang('消息加急成功'))
      closed()
    } catch (error) {
      tellReason(error, '消息加急失败')
    }
  })

  const canSend = computed(() => !alert.value && receivers.value.length > 0 && !isSending.value)

  return {
    way,
    receivers,
    choosable,
    alert,
    canSend,
    send: async () => void (canSend.value && (await urgeAll())),
    hasFailed,
    load,
  }
}
