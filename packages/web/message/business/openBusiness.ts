import { appConfig } from '#common/appConfig'
import { APP_MODULE_TYPE, MeetingInviteType, MeetingType } from '#common/constants'
import { recordsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import { pageActions } from '#common/pageActions'
import { askShell, reportUsage } from '#common/shell'
import { joinWords } from '#common/text'
import { vuexBridge } from '#common/vuexBridge'
import { serviceApi } from '#http'
import { resolveServiceUrl } from '#http/domains'
import { KWIMCache } from '#im/cache'
import { IMGroup } from '#im/cache/groups/group'
import type { IMMessage } from '#im/cache/messages/message'
import { Toast } from '#web/base'
import { placeOf } from '#web/shared/cards/addressValues'
import { openMessageAddress } from '#web/shared/cards/openMessageAddress'
import { openAddress } from '#common/openAddress'
import { isWebAddress } from '#http/address'
import type { BusinessCard } from './businessCard'

/** Such an address names the space that it belongs to at its end. */
const ownSpace = '-10001'

/** The appointment's time stands in the second group of the card's rows. */
function openSchedule({ fields, custom }: BusinessCard): boolean {
  const group = recordsOf(custom.showTextArray)[1]
  if (!group) return false
  const date = new Date(textOf(group['时间'])).getTime()
  void pageActions.openSchedulePage({ type: 'detail', id: fields.from_id, date }).catch(() => {})
  return true
}

function atOwnSpace(address: string): string {
  const [path = '', spaceId = ''] = address.split('&qzid=')
  const whole = path.startsWith('http') ? path : `${appConfig.dovHost}${path}`
  return resolveServiceUrl(whole, vuexBridge.getTenantIdBySpaceId(spaceId))
}

/** Opens the business object that a card is about. */
export function openBusiness(card: BusinessCard, message: IMMessage): void {
  if (card.isSchedule && openSchedule(card)) return
  if (!card.isSchedule) reportUsage({ dtxt: 'korvane_im_card' })
  const { fields } = card
  const url = textOf(fields.from_type) === ownSpace ? atOwnSpace(card.address) : card.address
  // mail, and what could start a program of this computer
  if (!url || !isWebAddress(openAddress(url) ?? '')) return void openMessageAddress(url, message)
  const user = vuexBridge.getLogonUser()
  const { from, opposite } = message
  const own = placeOf(message)
  const options = {
    url,
    spaceId: textOf(fields.qz_id) || own.qzId || textOf(user?.qz_id),
    tenantId: (from instanceof IMGroup && from.space?.tenantId) || user?.tenant_id,
    moduleType: APP_MODULE_TYPE.MESSAGE_CARD,
    safeCheck: true,
    msgCardObj: {
      memberId: KWIMCache.chat.getUserID(),
      qzId: KWIMCache.getCurSpaceId(),
      gid: from?.id,
      teamName: from?.name,
      locale: vuexBridge.getLanguage().alias,
      chatId: opposite?.id,
    },
  }
  void pageActions.launchApp(options).catch(() => {})
}

/** Joins the meeting of an invitation that has no page of its own. */
export function joinInvited({ kind, custom }: BusinessCard, { type, from, fromRoster }: IMMessage): void {
  const meetingId = textOf(custom.meetingId)
  if (!meetingId) return void Toast(lang('无法进入会议，请确认会议号是否正确'))
  const isTencent = kind === 'tencentMeeting'
  const openType = isTencent ? MeetingType.TENCENT : MeetingType.ZHUMU
  const isGroup = type === 'groupchat'
  void serviceApi.meetingCenter.meetingReceived({
    memberId: vuexBridge.getLogonUser()?.member_id,
    senderId: (isGroup ? fromRoster?.id : from?.id) ?? '',
    meetingId,
    senderType: isGroup ? 'group' : 'personal',
    meetingType: openType,
  })
  const isOwnGroup = from instanceof IMGroup && from.isTenantGroup()
  const tenantId = isOwnGroup ? from.ytenantId : vuexBridge.getTenantId()
  const tencent = isTencent ? { tenantId, joinUrl: textOf(custom.joinUrl) } : {}
  const inviteType = MeetingInviteType.JOIN_MEETING
  void pageActions
    .startVideoMeeting({ openType, inviteType, meetingCode: meetingId, ...tencent })
    .catch(() => {})
}

/** The page for guests is all that there is for these meetings. */
export function openGuestPage({ fields, custom }: BusinessCard, message: IMMessage): void {
  if (custom.meetingId || fields.from_id) void openMessageAddress(textOf(custom.guestJoinUri), message)
}

/** An invitation as text, or a link with its title. */
export async function copyBusiness({ kind, isMeeting, title, address, custom }: BusinessCard): Promise<void> {
  const invitation = () => [
    lang('<%=name%>邀请您加入视频会议', { name: vuexBridge.getLogonUser()?.name ?? '' }),
    joinWords(lang(kind === 'tencentMeeting' ? '腾讯' : '瞩目'), lang('会议号')) +
      lang('：') +
      textOf(custom.meetingId),
    `${lang('会议地址')}${lang('：')}${textOf(custom.joinUrl)}`,
  ]
  const lines = isMeeting ? invitation() : [title, address]
  await askShell('clipboard-writeText', { text: lines.filter(Boolean).join('\n') })
  Toast(lang('复制成功'))
}
