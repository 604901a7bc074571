import { type Fields, isRecord, numberIn, textOf } from '#common/json'
import { MeetingInviteType, MeetingSource, MeetingType } from '#common/constants'
import { pageActions } from '#common/pageActions'
import { askShell, bridge } from '#common/shell'
import { BrowserType } from '#constant/browserKinds'

/** At the meeting provider: at once to a room, or from its own page. */
async function castToRoom(roomsCode?: string): Promise<void> {
  await pageActions.startVideoMeeting({
    openType: MeetingType.TENCENT,
    inviteType: roomsCode ? MeetingInviteType.START_CAST_AUTO : MeetingInviteType.START_CAST_PAGE,
    source: MeetingSource.APPLICATION,
    ...(roomsCode && { roomsCode }),
  })
}

const castToReceiver = ({ isTip, isAuto, requestId }: Fields, code: string) =>
  pageActions.startBjCast({
    code,
    isTip: numberIn(isTip),
    isAuto: numberIn(isAuto),
    requestId: textOf(requestId) || undefined,
  })

/** Casts this screen as an assistant or another program asks. A code tells by itself what it is for. */
export async function castByCommand(command: Fields): Promise<void> {
  const request = isRecord(command.params) ? command.params : command
  const given = textOf(request.code)
  if (request.type === 'bijie') return castToReceiver(request, given)
  if (request.type === 'tencent') return castToRoom(given)
  const code = given.trim()
  if (/^(0|[1-9]\d*)$/.test(code)) return castToReceiver({ ...request, isAuto: 1 }, code)
  return castToRoom(/^[a-z]+$/i.test(code) ? code : undefined)
}

/** Without its window nothing is cast. */
export async function stopScreenCast(): Promise<void> {
  const page = await askShell('browser.getWidgetWebContentsId', BrowserType.CastWindow)
  if (page) bridge()?.dataSync.sendTo(page, 'dataSync.webPageInfo', { stop: true })
}
