/*
 * Tells the assistant's pages who is looking and in which space, and offers packages of pages and
 * cards to the client. An offer gives an address and a version worked out from the files; the
 * package routes then zip files from the same sources when asked.
 */
import type { Call } from '../../http/call'
import { json } from '../../http/reply'
import { type Routes, open, portal } from '../../http/routes'
import { versionOf, zipped } from '../packages'
import { cardPackage } from './cardPackages'
import { assistantPages } from './pages'

/**
 * Undefined when the session's space is not among the member's own, so callers read it with
 * optional access.
 */
const spaceOf = (call: Call) =>
  call.backend.people.spacesOf(call.member).find(({ id }) => id === call.session.space)

const routes: Routes = {
  'GET /portal/layout2/index': call => {
    // A member who is not found leaves name and avatar undefined instead of failing the request.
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

/** What the service has newer than the client: its pages (0), or a card (1). */
function offer(call: Call) {
  const id = call.text('modelId')
  const isCard = call.text('type') === '1'
  // Type '1' looks up a card by its id, any other value means the pages. Without files, as before
  // the client was built, the status is false.
  const files = isCard ? cardPackage(id) : assistantPages()
  if (!files) return json({ status: false })
  // These paths must match the package routes below and the prefix under which they are mounted.
  const archive = isCard ? `cards/${id}` : 'pages.zip'
  const sourse = `${call.backend.url}/ombra-craftel-mobile/vpa/${archive}`
  return json({ status: true, result: { sourse, version: versionOf(files) } })
}

/** Where the robots of other companies are asked. */
export const tenantRoutes: Routes = {
  'GET /vpa/carlist': offer,
  'GET /vpa/pages.zip': open(() => zipped(assistantPages() ?? {})),
  'GET /vpa/cards/:id': open(call => zipped(cardPackage(call.params.id ?? '') ?? {})),
  'GET /mp/api/v1/tenant/:id/domain': call => ({
    workbenchUrl: call.backend.url,
    tenantGroup: call.params.id,
  }),
}
