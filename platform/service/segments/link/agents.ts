import { isAssistant, staffIdOf } from '#common/ids'
import { type Call } from '../../http/call'
import { type Routes } from '../../http/routes'

/** The AI assistants of the company, each known by what follows the prefix of its account. */
const agents = (call: Call) =>
  call.backend.accounts
    .all()
    .filter(({ id }) => isAssistant(id))
    .map(({ id, name, photo, description }) => ({
      staffId: staffIdOf(id),
      digitalCode: staffIdOf(id),
      name,
      avatar: photo,
      description,
      isPermission: true,
    }))

export const agentRoutes: Routes = {
  'GET /categoryContent/mobile/getDigitalUserList': agents,
  'GET /commonDigital/pc/getList': call => {
    const common = new Set(
      call.backend.records.list(call.member, 'commonAgent').map(({ staffId }) => staffId),
    )
    return { digitalList: agents(call).filter(({ staffId }) => common.has(staffId)) }
  },
  'POST /commonDigital/pc/add': call => {
    call.backend.records.add(call.member, 'commonAgent', { staffId: call.text('staffId') })
    return {}
  },
  'POST /commonDigital/pc/delete': call => {
    const { records } = call.backend
    for (const { id, staffId } of records.list(call.member, 'commonAgent')) {
      if (staffId === call.text('staffId')) records.remove(call.member, 'commonAgent', id)
    }
    return {}
  },
  'GET /claw-robot/client/list': () => ({ dataList: [] }),
  'GET /group/pc/getDigitalInfoList': () => ({ superDigitalList: [] }),
}
