import { deploymentSettings } from '#common/deployment'
import { $eventbus } from '#common/eventbus'
import type { MemberPickerResult } from '#common/hostedPages'
import { type Fields, readFields, textOf } from '#common/json'
import { lang } from '#common/language'
import { pageActions } from '#common/pageActions'
import { askShell } from '#common/shell'
import { joinWords } from '#common/text'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'
import { KWIMCache } from '#im/cache'
import { type ChatType, MESSAGE_CONTENT_TYPE } from '#im/client'
import { customDataOf } from '#im/client/cards'
import { Toast, confirm } from '#web/base'
import {
  type SelectedTarget,
  normalizeSelectedMembers,
  splitNoCommonTenantMembers,
} from '#web/shared/forwarding/targets'

interface Invitation {
  /** The code, or the number. */
  meetingId: string
  /** The meeting's id at its provider. */
  talkingId: string
  joinUrl: string
}

interface ZhumuCard {
  chatType: string
  chatId: string
  meetingCode: string
  success?: () => void
}

/** Where anybody joins the second provider's meetings; a deployment without an own address has none. */
const zhumuAddress = (meetingId: string) => {
  const [host] = deploymentSettings.meetingHosts.zhumu
  return host ? `https://${host}/j/${meetingId}` : ''
}

/** An invitation to a meeting of the second provider, as a message of the user's. */
function shareMeeting({ chatType, chatId, meetingCode, success }: Required<ZhumuCard>) {
  const { name = '', qz_id } = vuexBridge.getLogonUser() ?? {}
  const title = name + lang('邀请您参加视频会议')
  const joinUrl = zhumuAddress(meetingCode)
  const extend = {
    customData: { meetingId: meetingCode, senderName: name, joinUrl, password: '', title },
    content: joinWords(lang('请输入会议号'), meetingCode, lang(',或点击立即加入会议')),
    qz_id,
    extend_type: 'liveMessage',
    title,
    from_id: meetingCode,
  }
  void KWIMCache.getMessageManager().sendMessage({
    to: chatId,
    type: chatType as ChatType,
    contentType: MESSAGE_CONTENT_TYPE.TEXT,
    body: { content: title, extend },
    success,
  })
}

export function sendZhumuCard(card: Fields & { success?: () => void }): void {
  const [chatType, chatId, meetingCode] = [card.chatType, card.chatId, card.meetingCode].map(textOf)
  if (chatType && chatId && meetingCode) {
    shareMeeting({ chatType, chatId, meetingCode, success: card.success ?? (() => {}) })
  }
}

const burst = 300
let opening: ReturnType<typeof setTimeout> | undefined

/** Of several chats the last one that got it opens. */
function sendMultiZhumuCard(targets: SelectedTarget[], { meetingId: meetingCode }: Invitation) {
  for (const { id: groupId, member_id: memberId, type = 'chat' } of targets) {
    const chatId = groupId || memberId || ''
    sendZhumuCard({
      meetingCode,
      chatId,
      chatType: type,
      success() {
        clearTimeout(opening)
        opening = setTimeout(() => {
          $eventbus.$emit('updateDigestList', { id: chatId, type, stick: true })
          $eventbus.$emit('goToMessage', { id: chatId, type, stick: true })
        }, burst)
      },
    })
  }
}

/** So many messages of a chat are looked through for a card that has just come. */
const lately = 20

/** The cards of the meeting that a chat has got lately, by their ids. */
async function cardsIn({ id, member_id = '' }: SelectedTarget, meetingId: string): Promise<string[]> {
  const rows = await KWIMCache.database.message.getMessageList({ id: id || member_id, size: lately })
  return (rows ?? []).flatMap(row =>
    textOf(customDataOf(readFields(row.content).extend).meetingId) === meetingId ? row.id : [],
  )
}

/** The service writes the cards. When it fails, the user can send them again to those who have got none. */
async function sendTencentMeetingCard(targets: SelectedTarget[], invitation: Invitation) {
  const { meetingId, talkingId, joinUrl } = invitation
  const cards = () => Promise.all(targets.map(target => cardsIn(target, meetingId)))
  const before = await cards()
  const groups = targets.filter(({ type }) => type === 'groupchat')
  const people = targets.filter(({ type }) => type === 'chat')
  const reply = await serviceApi.meetingCenter.sendInviteCard({
    tenantId: vuexBridge.getTenantId(),
    meetingCode: meetingId,
    joinUrl,
    imGroups: groups.flatMap(({ groupName: imGroupName, imGroupId }) =>
      imGroupName && imGroupId ? [{ imGroupId, imGroupName }] : [],
    ),
    invitees: people.flatMap(({ vltUserId }) => vltUserId || []),
    ...(talkingId && { meetingId: talkingId }),
  })
  if (!isError(reply)) return void (await askShell('tencent-showMeetingView'))

  async function sendAgain() {
    // the answer alone may have been lost
    const now = await cards()
    const left = targets.filter((_, place) => now[place]!.every(card => before[place]!.includes(card)))
    if (left.length) await sendTencentMeetingCard(left, invitation)
    else await askShell('tencent-showMeetingView')
  }
  confirm({
    message: reply.message || lang('邀请发送失败'),
    btnOkText: lang('重试'),
    success: () => void sendAgain(),
  })
}

/** Lets the user choose whom to invite into the running meeting. */
export async function inviteMember(given: Fields): Promise<void> {
  const [meetingId, talkingId, joinUrl] = [given.meetingId, given.talkingId, given.joinUrl].map(textOf)
  const invitation = { meetingId: meetingId!, talkingId: talkingId!, joinUrl: joinUrl! }
  const isTencent = given.extendType === 'tencentMeeting'
  await askShell('win-show')
  await askShell('win-focus')
  // the meeting's own window may lie above the others
  if (isTencent) await askShell('win-setAlwaysOnTop', { flag: true })
  const isOpen = pageActions.openWebDialog({
    resourceType: 'selectMembers',
    meta: {
      crossTenant: 1,
      tabKeys: ['recentChat', 'deptMember', 'group', 'collaborationGroup'],
      maxSelectCount: 100,
      headTitle: lang('选择成员'),
      onConfirm(picked: MemberPickerResult) {
        if (splitNoCommonTenantMembers(picked).length) {
          Toast(lang('因安全限制，部分用户可能无法接收到消息'))
        }
        const targets = normalizeSelectedMembers(picked)
        void (isTencent ? sendTencentMeetingCard : sendMultiZhumuCard)(targets, invitation)
      },
    },
  })
  if (isTencent) await askShell('win-setAlwaysOnTop', { flag: false })
  await isOpen
}
