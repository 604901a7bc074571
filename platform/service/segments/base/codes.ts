import { checkCode, sendCode } from '../../account/codes'
import { loginCodes } from '../../account/loginCodes'
import { pendingSecondFactor } from '../../account/secondFactor'
import { deviceOf } from '../../account/signIn'
import type { Call } from '../../http/call'
import { Refusal } from '../../http/reply'
import { type Routes, openSigned } from '../../http/routes'
import { sealedText } from './login'

function codeFor(call: Call, receiver: string) {
  if (!call.backend.people.named(receiver)) throw new Refusal(loginCodes.unknownAccount, '账号不存在')
  return { sessionId: sendCode(call.backend, receiver) }
}

/** The member who signs in from a device that the service does not know yet. */
function newcomer(call: Call) {
  const session = call.backend.sessions.find(call.text('accessToken'), false)
  const member = session && call.backend.people.get(session.member)
  if (!member) throw new Refusal(loginCodes.expired, '登录已过期，请重新登录')
  return { session, member }
}

/** Codes sent to phones and mailboxes, and the device check that rests on them. */
export const codeRoutes: Routes = {
  'POST /nluser/pc/mobileVerifyCodeNew': openSigned('query and body', call => {
    const phone = sealedText(call, 'phone')
    if (call.text('type') === '9' && pendingSecondFactor(call).member.mobile !== phone) {
      throw new Refusal(loginCodes.unknownAccount, '手机号与账号不符')
    }
    return codeFor(call, phone)
  }),
  'POST /nluser/pc/emailVerifyCode': openSigned('query and body', call => codeFor(call, call.text('email'))),

  'POST /nluser/pc/sendProtectionCode': openSigned('query and body', call => {
    const { session, member } = newcomer(call)
    // one code at a time: its ticket is found by the session
    const { tickets } = call.backend
    tickets.rename(sendCode(call.backend, member.mobile), `device-${session.id}`)
    return {}
  }),
  'POST /nluser/pc/verifyProtectionCode': openSigned('query and body', call => {
    const { session, member } = newcomer(call)
    checkCode(call.backend, `device-${session.id}`, member.mobile, call.text('code'))
    call.backend.people.trustDevice(member, deviceOf(call))
    call.backend.sessions.close(session)
    return {}
  }),
}
