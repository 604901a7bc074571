import { MeetingInviteType, MeetingType } from '#common/constants'
import { deploymentSettings } from '#common/deployment'
import { lang } from '#common/language'
import { pageActions } from '#common/pageActions'
import { askShell } from '#common/shell'
import { parseUrlQuery } from '#common/text'
import { isTrustedPage } from '#http'
import { isAgreed, showContextMenu } from '#web/base'

interface ClickedLink {
  target: string
  /** Whose meetings are joined from there. */
  tenantId?: string
}

const inviteType = MeetingInviteType.JOIN_MEETING

const joinZhumu = (meetingCode: string) =>
  pageActions.startVideoMeeting({ openType: MeetingType.ZHUMU, inviteType, meetingCode })

const isAt = ({ hostname }: URL, hosts: readonly string[]) =>
  hosts.some(host => hostname === host || hostname.endsWith(`.${host}`))

/** The page of a meeting may lie anywhere, so that a link to it need not look like an invitation. */
async function joinInvited({ href }: URL, meetingCode: string) {
  const message = lang('有链接或网页要为您打开视频会议，是否继续？')
  if (isTrustedPage(href) || (await isAgreed({ message }))) await joinZhumu(meetingCode)
}

/** Joins the meeting that a link invites to; nothing for all other links. */
function joinMeeting(address: URL, tenantId?: string) {
  const { pathname, href } = address
  const { zhumu, tencent } = deploymentSettings.meetingHosts
  const invited = pathname.includes('/drumletlive/app/index.html') && parseUrlQuery(href).meetingId
  if (invited) return joinInvited(address, invited)
  const number = isAt(address, zhumu) && /\/j\/(\d+)/.exec(pathname)?.[1]
  if (number) return joinZhumu(number)
  if (!isAt(address, tencent) || !pathname.startsWith('/dm')) return
  const openType = MeetingType.TENCENT
  return pageActions.startVideoMeeting({ openType, inviteType, meetingCode: href, joinUrl: href, tenantId })
}

function openPage(url: string, address: URL) {
  const isDocument = isAt(address, deploymentSettings.documentHosts)
  return isDocument
    ? pageActions.handleWebWindowOpen({ data: { url } })
    : pageActions.openLink({ url, safeCheck: true })
}

/** A number may be that of a meeting. */
function offerNumber(event: MouseEvent, text: string, tenantId?: string) {
  const isNumber = /^[+\d]/.test(text)
  const join = () => void pageActions.startVideoMeeting({ meetingCode: text, tenantId, inviteType })
  showContextMenu(event, {
    menuTemplate: [
      { label: lang('复制'), click: () => void askShell('clipboard-writeText', { text }) },
      ...(isNumber ? [{ label: lang('加入会议'), click: join }] : []),
    ],
  })
}

/** Answers a click on a link or number inside the text of a message. */
export function openMessageLink(event: MouseEvent, { target, tenantId }: ClickedLink) {
  event.preventDefault()
  const address = /^https?:/i.test(target) && URL.canParse(target) ? new URL(target) : undefined
  if (!address) return offerNumber(event, target, tenantId)
  void Promise.resolve(joinMeeting(address, tenantId) ?? openPage(target, address)).catch(() => {})
}
