import { checkCode } from '../../account/codes'
import { decryptText } from '../../account/keys'
import { loginCodes } from '../../account/loginCodes'
import { passwordRules } from '../../account/passwordRules'
import { cipherOf, signIn } from '../../account/signIn'
import type { Call } from '../../http/call'
import { Refusal, Reply } from '../../http/reply'
import { type Routes, open, openSigned } from '../../http/routes'
import { clausesFor } from '../agreement'

/** The account name of a request that seals it with its own key. */
export function sealedText(call: Call, name: string): string {
  const cipher = cipherOf(call)
  if (!cipher) throw new Refusal(400, '缺少加密参数 key')
  return cipher.decrypt(call.text(name))
}

/** Signs the bearer of a link's or a page's one-time token in. */
function tokenLogin(call: Call) {
  const token = call.text('shortVltAccessToken')
  const ticket = call.backend.tickets.find('link', token)
  const member = ticket && call.backend.people.get(ticket.member)
  if (!member) throw new Refusal(loginCodes.expired, '登录链接已失效')
  return signIn(call, member, { ticket: ['link', token] })
}

export const loginRoutes: Routes = {
  'GET /config/pc/area/getCountrycode': open(() => [
    { '86': '中国' },
    { '852': '中国香港' },
    { '853': '中国澳门' },
    { '886': '中国台湾' },
    { '65': '新加坡' },
    { '1': '美国' },
  ]),
  'GET /mobile-security/privacy/mobile/getClauseByEnable': open(clausesFor),
  'GET /nluser/pc/getVltPwdRule': openSigned('query and body', () => ({ pswRuleMap: passwordRules })),

  'GET /login/pc/toResetPwd': open(() => new Reply(302, '', { Location: '/phone/reset' })),

  'POST /login/pc/login/passwordLogin': openSigned('query and body', call => {
    const { keys, people } = call.backend
    const password = decryptText(keys.device, call.text('password'))
    const member = people.proven(sealedText(call, 'username'), password)
    if (!member) throw new Refusal(loginCodes.wrongPassword, '用户名或密码错误')
    if (call.fields.pwdRuleFlag === false) throw new Refusal(loginCodes.weakPassword, '密码不符合强度要求')
    return signIn(call, member)
  }),
  'POST /login/pc/login/verifCodeLogin': openSigned('query and body', call => {
    const receiver = sealedText(call, 'username')
    const sessid = call.text('sessid')
    checkCode(call.backend, sessid, receiver, call.text('verifCode'), { keep: true })
    const member = call.backend.people.named(receiver)
    if (!member) throw new Refusal(loginCodes.unknownAccount, '账号不存在')
    return signIn(call, member, { ticket: ['code', sessid] })
  }),
  'POST /login/pc/login/autoLogin': openSigned('query and body', call => {
    const session = call.backend.sessions.find(call.text('accessToken'))
    const member = session && call.backend.people.get(session.member)
    if (!member) throw new Refusal(loginCodes.expired, '登录已过期，请重新登录')
    // the token was given to a session that had passed the second factor
    return signIn(call, member, { secondFactorPassed: true, space: session.space })
  }),
  'POST /login/pc/login/shortTokenLogin': openSigned('query and body', tokenLogin),
  'POST /login/mobile/login/shortTokenLogin': openSigned('query and body', tokenLogin),

  'GET /login/mobile/login/getSSOLoginUrl': open(call => ({
    ssoLoginUrl: `${call.backend.url}/phone/sso?from=pc`,
  })),
  'POST /login/mobile/login/ssoLogin': openSigned('address', tokenLogin),

  'POST /login/pc/login/out': openSigned('query and body', call => {
    const session = call.backend.sessions.find(call.text('accessToken'))
    if (session) call.backend.sessions.close(session)
    return {}
  }),
}
