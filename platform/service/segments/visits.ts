import { sessionCookie } from '../account/sessions'
import type { Call } from '../http/call'
import { Refusal, Reply } from '../http/reply'
import { type Routes, open, portal } from '../http/routes'
import { page } from '../pages/companyPage'

const minute = 60_000

const goTo = (address: string, cookie?: string): Reply =>
  new Reply(302, '', {
    Location: address,
    ...(cookie && { 'Set-Cookie': `${sessionCookie}=${cookie}; Path=/; HttpOnly` }),
  })

/** Visitors are sent on to the service's own pages, and to nobody else's. */
function targetOf(call: Call): string {
  const target = call.text('service')
  const isOwn = URL.canParse(target) && new URL(target).host === new URL(call.backend.url).host
  if (!isOwn) throw new Refusal(400, '不支持的目标地址', undefined, 400)
  return target
}

/** A token that the client has asked for signs its bearer in once, within a minute. */
function signIn(call: Call, token: string): Reply {
  const { tickets, people, sessions } = call.backend
  const ticket = tickets.take('visit', token)
  if (!ticket) return page(call, '登录链接已失效', t => `<p>${t('请回到客户端重新打开此页面。')}</p>`)
  const spaces = people.spacesOf(ticket.member)
  const space = spaces.find(({ tenant }) => tenant === ticket.tenant) ?? spaces[0]!
  const { accessToken } = sessions.open({ member: ticket.member, space: space.id, device: 'web' })
  return goTo(targetOf(call), accessToken)
}

const issue = (call: Call, tenant: string) =>
  call.backend.tickets.issue('visit', { member: call.member, tenant }, minute)

/** How web pages of the service know the client's user. */
export const visitRoutes: Routes = {
  'POST /user/pc/getVltTmpToken': call => ({
    vltTmpToken: issue(call, call.text('targetTenantId')),
    userExistVlt: true,
  }),
  /** The same in the address of a page that asks for it. */
  'GET /user/pc/tmpCode/tenant/getUserTmpCode': call => issue(call, call.text('tenantId')),
  'GET /login/pc/forward': open(call => signIn(call, call.text('vltTempToken'))),
}

/** The unified identity's own way: it signs in, then the tenant's login sends the visitor on. */
export const identity = portal('/cas', { 'GET /login': open(call => signIn(call, call.text('token'))) })
export const tenantLogin = portal('/login', { 'GET ': open(call => goTo(targetOf(call))) })
