import { decryptText, fieldCipher } from '../../account/keys'
import { loginCodes, signIn } from '../../account/signIn'
import { Refusal } from '../../http/reply'
import { type Routes, open, openSigned } from '../../http/routes'

/** Patterns that a password must match, as the administrator's page writes them. */
const passwordRules = { length: '/^.{8,50}$/', letter: '/[A-Za-z]/', digit: '/[0-9]/' }

export const loginRoutes: Routes = {
  'GET /config/pc/area/getCountrycode': open(() => [
    { '86': '中国' },
    { '852': '中国香港' },
    { '853': '中国澳门' },
    { '886': '中国台湾' },
    { '65': '新加坡' },
    { '1': '美国' },
  ]),
  'GET /mobile-security/privacy/mobile/getClauseByEnable': open(() => []),
  'GET /nluser/pc/getVltPwdRule': openSigned('query and body', () => ({ pswRuleMap: passwordRules })),

  'POST /login/pc/login/passwordLogin': openSigned('query and body', call => {
    const { keys, people } = call.backend
    const cipher = fieldCipher(keys.identity, call.text('key'))
    const member = people.named(cipher.decrypt(call.text('username')))
    const password = decryptText(keys.device, call.text('password'))
    if (!member || !people.hasPassword(member, password)) {
      throw new Refusal(loginCodes.wrongPassword, '用户名或密码错误')
    }
    if (call.fields.pwdRuleFlag === false) throw new Refusal(loginCodes.weakPassword, '密码不符合强度要求')
    return signIn(call, member, cipher)
  }),
}
