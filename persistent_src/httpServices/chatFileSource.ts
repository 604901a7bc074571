import { isClaw } from '#common/ids'
import { knownRecords } from './knownRecords'
import type { UploadTarget } from './uploadRecords'
import type { Id } from './requestParts'

/** How the file service names the conversation that a file belongs to. */
export interface FileSource {
  qzId?: Id
  fromId: string | number
  fromType?: number
  dataFrom: number
  groupId?: string
  talkId?: string
}

const fromPerson = 91
export const fromCooperationGroup = 92
const fromProject = 280

export function resolveImFileSource({ type, to = '', spaceId, qzId }: UploadTarget): FileSource {
  const space = spaceId || qzId
  if (type === 'chat') return { qzId: 0, fromId: to, fromType: fromPerson, dataFrom: 0 }
  const group = knownRecords().findGroup(to)
  if (group?.kind === 'project') {
    return { qzId: space, fromId: group.businessId ?? '', fromType: fromProject, dataFrom: 4 }
  }
  if (group?.kind === 'inner') return { qzId: space, fromId: 0, dataFrom: 2, groupId: group.gid }
  if (group?.kind === 'cooperation' || type === 'groupchat') {
    return { qzId: 0, fromId: 0, fromType: fromCooperationGroup, dataFrom: 0, talkId: to }
  }
  if (isClaw(to)) {
    return { qzId: 0, fromId: to.split('_')[1] ?? '', fromType: fromPerson, dataFrom: 0 }
  }
  return { qzId: space, fromId: 0, dataFrom: 0 }
}
