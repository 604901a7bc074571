import { loginCodes } from '../../account/loginCodes'
import { signIn } from '../../account/signIn'
import type { Call } from '../../http/call'
import { Refusal } from '../../http/reply'
import { type Routes, open, openSigned } from '../../http/routes'

const lifetime = 180_000

/** The member who confirmed the code on his phone. */
function confirmed(call: Call, id: string) {
  const ticket = call.backend.tickets.find('qr', id)
  if (!ticket) throw new Refusal(loginCodes.expired, '二维码已失效')
  const member = ticket.confirmedBy === undefined ? undefined : call.backend.people.get(ticket.confirmedBy)
  if (!member) throw new Refusal(loginCodes.qrWaiting, '等待扫码确认')
  return member
}

export const qrRoutes: Routes = {
  'POST /login/pc/login/getQRTmpCode': openSigned('address', call => ({
    ecTmpCode: call.backend.tickets.issue('qr', {}, lifetime),
  })),
  'POST /login/pc/login/getQRCodeUrl/:code': openSigned('address', call => {
    const qrCodeUrl = `${call.backend.url}/phone/qr?code=${call.params.code}`
    call.backend.announce(`扫码登录，在浏览器中打开即可确认：${qrCodeUrl}`)
    return { qrCodeUrl }
  }),
  'POST /login/pc/login/pcCheckQRCodeNew': open(call => {
    confirmed(call, call.text('ecTmpCode'))
    return {}
  }),
  'POST /login/pc/login/ecQRLogin': openSigned('query and body', call => {
    const code = call.text('qrCode')
    return signIn(call, confirmed(call, code), { ticket: ['qr', code] })
  }),
}
