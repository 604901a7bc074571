/*
 * Starts a Zhumu meeting through the shell with an account fetched anew for each start.
 * startZhumuMeeting shows the indicator only while zhumuAccount runs, then checks what the shell
 * needs, and each missing piece ends the start with a toast of its own.
 */
import { MeetingInviteType } from '#common/constants'
import { textOf } from '#common/json'
import { LanguageType, lang } from '#common/language'
import { logger } from '#common/logger'
import { askShell } from '#common/shell'
import { vuexBridge } from '#common/vuexBridge'
import { type MeetingAccount, syncZhumuUser } from '#http/callbacks/meetingAccount'
import { Toast, loadingControl } from '#web/base'
import type { NormalRequest } from './support'

const languages = {
  [LanguageType.TYPE_EN_US]: 1,
  [LanguageType.TYPE_ZH_TW]: 3,
  [LanguageType.TYPE_ZH_CN]: 2,
} as const

const digitsOf = (code: unknown) => textOf(code).replace(/\D/g, '')

/** The user's account there; nothing when it cannot be had. */
export function zhumuAccount(): Promise<MeetingAccount | undefined> {
  const { token, qz_id: sessionId } = vuexBridge.getLogonUser() ?? {}
  return new Promise(done => {
    void syncZhumuUser({
      accessToken: token,
      sessionId,
      withPlanId: true,
      withZpk: true,
      success: done,
      error() {
        logger.warn({ message: '视频会议发起失败' })
        // Resolves instead of rejecting, so the caller gets to close its indicator and needs no
        // catch.
        done(undefined)
      },
    })
  })
}

/** Starts the user's own meeting, or joins one. */
export async function startZhumuMeeting(request: NormalRequest): Promise<void> {
  loadingControl.show()
  const account = await zhumuAccount()
  loadingControl.close()
  if (!account) return void Toast(lang('会议账号获取失败，请稍后重试'))

  const { inviteType, source, chatId = '', chatType = '' } = request
  const { zak, userId, name, personalMeetingNo } = account
  // Only digits count: '123 456-789' becomes '123456789'. When not joining, or when no digit is
  // left, the next line falls back to the user's personal number.
  const asked = inviteType === MeetingInviteType.JOIN_MEETING ? digitsOf(request.meetingCode) : ''
  const meetingCode = asked || digitsOf(personalMeetingNo)
  if (!zak) return void Toast(lang('未获取到zak'))
  if (!meetingCode) return void Toast(lang('未获取到会议号'))
  if (!userId) return void Toast(lang('未获取到用户ID'))

  // The number goes as a Number, while extend keeps the same digits as text. A language outside
  // the table gets 2, as TYPE_ZH_CN does.
  const answer = await askShell('zhumu-start', {
    userZAK: zak,
    type: inviteType,
    meetingNum: Number(meetingCode),
    userID: userId,
    userName: name || vuexBridge.getLogonUser()?.name || '',
    language: languages[vuexBridge.getLanguage().alias as keyof typeof languages] ?? 2,
    extend: { source, meetingCode, inviteType, chatId, chatType },
  })
  if (answer?.errorMessage) Toast(lang('会议发起失败:') + answer.errorMessage)
}
