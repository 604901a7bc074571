import { loginCodes } from '../../account/loginCodes'
import { sessionCookie } from '../../account/sessions'
import { signIn } from '../../account/signIn'
import { Refusal, Reply } from '../../http/reply'
import { open, portal } from '../../http/routes'
import { companyPage } from '../../pages/companyPage'
import { languageToRead } from '../../pages/language'
import page from './page.js?raw'

/** For the company's pages in a browser that is not the client's. */
export const signInPage = portal('/sign-in', {
  'GET /': companyPage('登录', page, undefined, languageToRead),
  'POST /': open(call => {
    const member = call.backend.people.proven(call.text('username'), call.text('password'))
    if (!member) throw new Refusal(loginCodes.wrongPassword, '用户名或密码错误')
    const { accessTokenDto, errorMsg } = signIn(call, member)
    // its device would have to be confirmed, which the client does
    if (errorMsg) throw new Refusal(loginCodes.newDevice, errorMsg)
    return new Reply(200, JSON.stringify({ code: 0 }), {
      'Content-Type': 'application/json; charset=utf-8',
      'Set-Cookie': `${sessionCookie}=${accessTokenDto.accessToken}; Path=/; HttpOnly; SameSite=Lax`,
    })
  }),
})
