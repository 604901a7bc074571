import type { HostedMessage, HostedPage, MemberPickerResult } from '#common/hostedPages'
import { fieldsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import type { RosterType } from '#im/cache/types'
import { KWIMCache } from '#im/cache'
import type { ChatType } from '#im/client'
import { isError, serviceApi } from '#http'
import { isUnanswered } from '#http/serviceError'
import { Toast, cleanCacheConfirm, confirm, oneAtATime } from '#web/base'
import { contactCard } from '#web/shared/contactCard'
import { refreshFollowedMembers } from '#web/shared/followedMembers'
import { isAddFriendRestricted } from '#web/shared/forwarding/executiveMode'
import { tellReached } from '#web/shared/forwarding/forwardToast'
import {
  type SelectedTarget,
  normalizeSelectedMembers,
  splitNoCommonTenantMembers,
} from '#web/shared/forwarding/targets'
import { tellFailure } from '../friends/tellFailure'
import type { Member } from './member'

/** What one can do with the person on a card. Each goes on with the person for whom it was clicked. */

/** The service turns some things over with each request: a second click must wait for the first answer. */
const forEach = <Rest extends unknown[]>(act: (member: Member, ...rest: Rest) => Promise<unknown>) =>
  oneAtATime(act, (...[member]) => member)[0]

export const interestOrCancel = forEach(async member => {
  const reply = await serviceApi.contacts.interestOrCancel({ memberId: member.id })
  if (!isError(reply)) {
    member.isEspecialFollow = !member.isEspecialFollow
    return refreshFollowedMembers()
  }
  Toast(reply.response.message)
  // it may have been done nevertheless, and the next click would turn it back
  const followed = isUnanswered(reply) ? await refreshFollowedMembers() : undefined
  if (followed) member.isEspecialFollow = followed.includes(member.id)
})

async function viewFullMobile(member: Member) {
  const { tenantId, vltUserId, id, userInfo } = member
  const reply = await serviceApi.contacts.viewFullMobile({ tenantId, vltUserId, memberId: id })
  if (isError(reply)) return void Toast(reply.response.message)
  userInfo.workMobile = reply.fullMobile
  userInfo.maskMobileFlag = 0
  const row = userInfo.information?.find(({ name }) => name === 'work_mobile')
  if (row) row.value = reply.fullMobile
}

/**
 * Shows the whole number, where the company allows it. It may want a word with the user first, unless `isWanted` says
 * that he has left the card.
 */
export const viewFullMobilePermission = forEach(async (member, isWanted: () => boolean) => {
  const { tenantId, vltUserId, id } = member
  const reply = await serviceApi.contacts.viewFullMobilePermission({ tenantId, vltUserId, memberId: id })
  if (!isWanted()) return
  if (isError(reply)) return Toast(reply.response.message)
  if (String(reply.alertFlag) === '0') return void viewFullMobile(member)
  const isForbidden = String(reply.viewPermissionType) === '3'
  cleanCacheConfirm({
    title: lang('提示'),
    message: reply.msg,
    noCancel: isForbidden,
    success: () => void (isForbidden || viewFullMobile(member)),
  })
})

export const operateAgentRelation = forEach(async ({ tenantId, digitalStaffInfo: agent }) => {
  if (!agent) return
  const { digitalCode, staffId } = agent
  const isCommon = Number(agent.isCommonDigital) !== 0
  const { addCommonDigital, deleteCommonDigital } = serviceApi.pile
  const reply = await (isCommon ? deleteCommonDigital : addCommonDigital)({ tenantId, digitalCode, staffId })
  if (!isError(reply)) agent.isCommonDigital = isCommon ? 0 : 1
})

const relationActions: Partial<Record<RosterType, (id: string) => void>> = {
  recv: id => KWIMCache.getRosterManager().approveRoster({ id, error: tellFailure }),
  friend: id =>
    void confirm({
      message: lang('确定解除好友关系？解除后会删除对方的会话记录'),
      success: () => KWIMCache.getRosterManager().deleteRoster({ id, error: tellFailure }),
    }),
  none(id) {
    if (isAddFriendRestricted(id)) Toast(lang('此用户禁止添加好友'))
    else void pageActions.openFriendAskDialog({ id }).catch(() => {})
  },
}

/** Asks for friendship, accepts it or ends it. */
export const opearteRelation = ({ id }: Member, relation: RosterType) => relationActions[relation]?.(id)

const sendContactsCard = ({ id, userInfo: { userName = '', avatar } }: Member, target: SelectedTarget) =>
  new Promise<void>(done =>
    KWIMCache.getMessageManager().sendTextMessage({
      id: target.member_id || target.id,
      type: target.type as ChatType,
      content: userName,
      extend: { ...contactCard({ id, name: userName, avatar: avatar ?? '' }), forbid_forward: false },
      success: () => done(),
    }),
  )

/** Lets the user pick who gets the card. `sent` is called once all have it, `closed` however the picker closes. */
export async function sendVisitingCard(
  member: Member,
  { sent, closed }: { sent: () => void; closed: () => void },
) {
  async function onConfirm(picked: MemberPickerResult) {
    if (splitNoCommonTenantMembers(picked).length) Toast(lang('因安全限制，部分用户可能无法接收到消息'))
    const targets = normalizeSelectedMembers(picked).filter(({ type }) => type)
    if (!targets.length) return
    await Promise.all(targets.map(target => sendContactsCard(member, target)))
    void tellReached(targets)
    sent()
  }
  try {
    await pageActions.openWebDialog({
      resourceType: 'selectMembers',
      meta: {
        crossTenant: 1,
        tabKeys: ['recentChat', 'deptMember', 'group', 'collaborationGroup'],
        maxSelectCount: 500,
        headTitle: lang('选择成员'),
        onConfirm: picked => void onConfirm(picked),
      },
      onClose: closed,
    })
  } catch {
    closed()
  }
}

/** A tool that makes an appointment, with what was chosen in the free hours. */
function makeAppointment(data: unknown, onClose: () => void) {
  const url = textOf(fieldsOf(data).url)
  const answer = ({ type }: HostedMessage, page?: HostedPage) =>
    void (type === 'onLoad' && page?.postMessage({ type: 'PCTXLAddSchedule', data }))
  if (url) void pageActions.openWebDialog({ url, callback: answer, onClose }).catch(() => {})
}

/** The free hours of the person. */
export async function openScheduleBusyView({ id, vltUserId, userInfo: { avatar, name } }: Member) {
  const reply = await serviceApi.contacts.getScheduleBusyViewUrl()
  if (isError(reply))
    return logger.warn({ message: '获取日程忙闲地址失败', extra: { message: reply.message } })
  const people = [{ memberId: id, avatar, userName: name, vltUserId }]
  const hours = pageActions.openWebDialog({
    url: reply.pcUrl,
    isMultiSelect: false,
    width: '380px',
    height: '560px',
    resourceType: 'scheduleBusy',
    callback({ type, data }, page) {
      if (type === 'onLoad') page?.postMessage({ type: 'openScheduleBusyPage', data: people })
      if (type === 'PCTXLAddSchedule') makeAppointment(data, () => void hours.then(({ close }) => close()))
    },
  })
  await hours.catch(() => {})
}
