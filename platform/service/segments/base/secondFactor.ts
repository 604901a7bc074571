import qrcode from 'qrcode-generator'
import { passSecondFactor, pendingSecondFactor, secondFactorLifetime } from '../../account/secondFactor'
import { signIn } from '../../account/signIn'
import type { Call } from '../../http/call'
import { type Routes, open, openSigned } from '../../http/routes'
import { enterSpace } from './spaces'

function qrImage(text: string): string {
  const code = qrcode(0, 'M')
  code.addData(text)
  code.make()
  return code.createDataURL(4, 0)
}

function currentState(call: Call) {
  const { backend } = call
  const { id, member } = pendingSecondFactor(call)
  const state = { initFlag: true, errorMsg: '', extendErrorMsg: { button: [] } }
  switch (call.text('currentDoubleLoginType')) {
    case 'TFA_WAY_MFA':
      return { ...state, mfaInitDTO: { bindFlag: true } }
    case 'TFA_WAY_FACE': {
      const page = `${backend.url}/phone/face?code=${id}`
      backend.announce(`人脸识别，在浏览器中打开即可完成：${page}`)
      return {
        ...state,
        dianjuFace: {
          verifyId: id,
          verifyImg: qrImage(page),
          expirationTime: backend.now() + secondFactorLifetime,
        },
      }
    }
    default:
      return { ...state, vltUserInfoDto: { userMobileCountrycode: '86', userMobile: member.mobile } }
  }
}

export const secondFactorRoutes: Routes = {
  'POST /login/pc/login/getCurrentDoubleLogin': open(currentState),
  'POST /login/pc/login/doubleFactorLogin': openSigned('body', call =>
    signIn(call, passSecondFactor(call).member, { secondFactorPassed: true }),
  ),
  'POST /tenant/pc/qz/switch/getCurrentDoubleLogin': currentState,
  'POST /tenant/pc/qz/doubleFactorSwitch': call => {
    const { session } = call
    const { ticket } = passSecondFactor(call)
    return enterSpace(call, session, ticket.space ?? session.space)
  },
}
