import type { Backend } from '../backend'
import type { Call } from '../http/call'
import { Refusal } from '../http/reply'
import { checkCode, newCode } from './codes'
import { loginCodes } from './loginCodes'
import type { Member } from './people'
import type { TicketData } from './tickets'

const ways = ['TFA_WAY_NORMAL', 'TFA_WAY_MFA', 'TFA_WAY_FACE']
export const secondFactorLifetime = 600_000

/** The refusal that makes a client ask for the second factor; `space` when it is about a switch. */
export function askSecondFactor({ tickets, announce }: Backend, member: Member, space?: number): Refusal {
  const code = newCode()
  const ticket = { member: member.id, space, code, facePassed: false }
  const doubleToken = tickets.issue('secondFactor', ticket, secondFactorLifetime)
  announce(`MFA 码 ${code}（${member.name}）`)
  return new Refusal(loginCodes.secondFactor, '本次登录需要进行双因子认证', {
    extendErrorMsg: {
      doubleLoginList: ways.map(loginDoubleType => ({ loginDoubleType })),
      doubleToken,
    },
  })
}

/** The pending sign-in or switch that a request belongs to, with its member. */
export function pendingSecondFactor(call: Call): {
  id: string
  ticket: TicketData['secondFactor']
  member: Member
} {
  const id = call.text('doubleToken')
  const ticket = call.backend.tickets.find('secondFactor', id)
  const member = ticket && call.backend.people.get(ticket.member)
  if (!member) throw new Refusal(loginCodes.expired, '认证已超时，请重新登录')
  return { id, ticket, member }
}

/** Checks what the request brings as second factor; throws unless it is right. */
export function passSecondFactor(call: Call) {
  const { id, ticket, member } = pendingSecondFactor(call)
  const way = call.text('currentDoubleLoginType')
  if (way === 'TFA_WAY_FACE') {
    if (!ticket.facePassed) throw new Refusal(loginCodes.faceWaiting, '人脸识别尚未完成')
  } else if (way === 'TFA_WAY_MFA') {
    if (call.text('mfaCode') !== ticket.code) throw new Refusal(loginCodes.wrongCode, 'MFA 码错误')
  } else {
    checkCode(call.backend, call.text('sessid'), member.mobile, call.text('verifCode'))
  }
  call.backend.tickets.take('secondFactor', id)
  return { ticket, member }
}
