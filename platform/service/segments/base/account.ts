import { Refusal, json } from '../../http/reply'
import { type Routes, open } from '../../http/routes'

/** What a client asks about its own session. */
export const accountRoutes: Routes = {
  // the code that ends a session, where other requests only report the expiry
  'GET /nluser/pc/getEcAccessToken': open(call => {
    if (!call.backend.sessions.find(call.text('access_token') || call.text('accessToken'))) {
      throw new Refusal(10001, '登录已过期，请重新登录')
    }
    return {}
  }),
  /** How the unified identity knows members. */
  'POST /user/mobile/member/getVltUserIdsByMemberIds': call =>
    Object.fromEntries(
      call
        .texts('memberIds')
        .filter(id => call.backend.people.get(Number(id)))
        .map(id => [id, `u${id}`]),
    ),
  'GET /user/pc/imToken': call => call.backend.sessions.issueImToken(call.session.member),
  /** A session for requests that go to another tenant of the member. */
  'GET /rest/juv_session/info': call => {
    const { sessions, people } = call.backend
    const { member, device } = call.session
    const space = people.spacesOf(member).find(({ tenant }) => tenant === call.text('tenantId'))
    if (!space) throw new Refusal(403, '您不在该租户中')
    return json({ code: 200, data: { a01: sessions.open({ member, device, space: space.id }).accessToken } })
  },
}
