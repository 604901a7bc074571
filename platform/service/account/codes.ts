import { randomInt } from 'node:crypto'
import type { Backend } from '../backend'
import { Refusal } from '../http/reply'
import { loginCodes } from './loginCodes'

const triesAllowed = 5

export const newCode = () => String(randomInt(1_000_000)).padStart(6, '0')

/** Sends a code to a phone number or an e-mail address: here the console is the phone. */
export function sendCode({ tickets, announce }: Backend, receiver: string): string {
  const code = newCode()
  announce(`验证码 ${code}（发送至 ${receiver}）`)
  return tickets.issue('code', { receiver, code, tries: 0 })
}

/** Refuses a code that is wrong, used, too old, or was sent to somebody else. */
export function checkCode(
  { tickets }: Backend,
  id: string,
  receiver: string,
  code: string,
  { keep = false } = {},
): void {
  const ticket = tickets.find('code', id)
  if (ticket?.receiver === receiver && ticket.code === code) {
    if (!keep) tickets.take('code', id)
    return
  }
  if (ticket && ticket.tries + 1 < triesAllowed)
    tickets.change<'code'>(id, { ...ticket, tries: ticket.tries + 1 })
  else tickets.take('code', id)
  throw new Refusal(loginCodes.wrongCode, '验证码错误或已失效')
}
