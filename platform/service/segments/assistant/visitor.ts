import { type Call } from '../../http/call'
import { json } from '../../http/reply'
import { type Routes, portal } from '../../http/routes'

const spaceOf = (call: Call) =>
  call.backend.people.spacesOf(call.member).find(({ id }) => id === call.session.space)

const routes: Routes = {
  'GET /portal/layout2/index': call => {
    const { name, photo } = call.backend.people.get(call.member) ?? {}
    const user = { tenant_id: spaceOf(call)?.tenant, vlt_user_id: `u${call.member}` }
    return { userInfo: { ...user, name, avatar: photo, admin: false } }
  },
  'GET /portal/user/userCodeV2/qzInfo': call => {
    const space = spaceOf(call)
    return { qzId: space?.id, qzName: space?.name, memberId: String(call.member) }
  },
}

/** Who looks at a page of the assistant. */
export const visitors = portal('/ombra-apcom-workbench', routes)

/** Packages of the assistant's pages and cards; the company gives out none. */
const noPackage = () => json({ status: false })

/** Where the robots of other companies are asked. */
export const tenantRoutes: Routes = {
  'GET /vpa/carlist': noPackage,
  'GET /mp/api/v1/tenant/:id/domain': call => ({
    workbenchUrl: call.backend.url,
    tenantGroup: call.params.id,
  }),
}
