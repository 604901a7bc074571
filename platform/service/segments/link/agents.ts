import { isTenantAssistant, staffIdOf } from '#common/ids'
import { assistantId } from '../../company/conversations'
import { type Call, isFields } from '../../http/call'
import type { Routes } from '../../http/routes'

/** The AI assistants of the company, each known by what follows the prefix of its account. */
const agents = (call: Call) =>
  call.backend.accounts
    .all()
    .filter(({ id }) => isTenantAssistant(id))
    .map(({ id, name, photo, description }) => ({
      staffId: staffIdOf(id),
      digitalCode: staffIdOf(id),
      name,
      avatar: photo,
      description,
      isPermission: true,
    }))

/** Those that the member keeps at hand, in his order. At first all of them. */
export function commonIds({ backend, member }: Call): string[] {
  const [list] = backend.records.list(member, 'commonAgents')
  return list
    ? list.ids
    : backend.accounts.all().flatMap(({ id }) => (isTenantAssistant(id) ? staffIdOf(id) : []))
}

function commonAgents(call: Call) {
  const known = new Map(agents(call).map(agent => [agent.staffId, agent]))
  return commonIds(call).flatMap(id => {
    const agent = known.get(id)
    return agent ? [{ ...agent, ...(id === staffIdOf(assistantId) && { isFirst: 1 }) }] : []
  })
}

/** All devices of the member hear of it. */
function changeCommon(call: Call, ids: string[]) {
  const { backend, member } = call
  const [list] = backend.records.list(member, 'commonAgents')
  if (list) backend.records.change(member, 'commonAgents', list.id, { ids })
  else backend.records.add(member, 'commonAgents', { ids })
  const tenantId = call.received.headers.tenantid ?? backend.people.spacesOf(member)[0]?.tenant
  const attributes = { tenantId, data: commonAgents(call) }
  backend.messenger.push([String(member)], {
    category: 'CommonDigitalListChange',
    from: String(member),
    attributes,
  })
  return {}
}

export const agentRoutes: Routes = {
  'GET /categoryContent/mobile/getDigitalUserList': agents,
  'GET /commonDigital/pc/getList': call => ({ digitalList: commonAgents(call) }),
  'POST /commonDigital/pc/add': call => {
    const added = call.text('staffId')
    return changeCommon(call, [...commonIds(call).filter(id => id !== added), added])
  },
  'POST /commonDigital/pc/delete': call =>
    changeCommon(
      call,
      commonIds(call).filter(id => id !== call.text('staffId')),
    ),
  'POST /commonDigital/pc/sort': call => {
    const given = Array.isArray(call.content) ? call.content.filter(isFields) : []
    return changeCommon(
      call,
      given.map(({ staffId }) => String(staffId)),
    )
  },
  'GET /claw-robot/client/status': () => ({ status: 'online' }),
  'GET /claw-robot/client/list': ({ backend }) => ({
    dataList: backend.accounts
      .all()
      .filter(({ id }) => id.startsWith('claw_'))
      .map(({ id, name, description, photo }) => ({
        robotUserId: id,
        name,
        robotExplain: description,
        logo: photo,
        type: 'pubaccount',
      })),
  }),
  /** Those that take part in every super group. */
  'GET /group/pc/getDigitalInfoList': call => ({
    superDigitalList: agents(call)
      .filter(({ staffId }) => staffId === staffIdOf(assistantId))
      .map(({ staffId, name, avatar }) => ({
        memberId: staffId,
        digitalId: staffId,
        name,
        logo: avatar,
        assistantType: 2,
      })),
  }),
}
