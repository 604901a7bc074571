import { logger } from '#common/logger'
import { KWIMCache } from '../cache'

/** What the id of a group tells of it. */
export interface GroupKind {
  groupType: string
  spaceId: string
  gid: string
  businessId?: string
}

const isCooperation = (id: string) => id.startsWith('cooperation~')

const partsOf = (id: string) => id.split(isCooperation(id) ? '~' : '_')

/** Some kinds name a second one further on: "sgroup_12_project_34" is a project's group. */
function kindOf([kind = '', , second = '']: string[]): string | undefined {
  const kinds = KWIMCache.getConfig().GROUP_TYPE
  if (!Object.hasOwn(kinds, kind)) return
  return second === 'project' && kinds[kind]?.project ? second : kind
}

/** Nothing for the ids of ordinary groups, which tell nothing. */
export function readGroupId(id: string): GroupKind | undefined {
  const parts = partsOf(id)
  if (parts.length < 3) return
  const [groupType = '', spaceId = '', , businessId] = parts
  const kind = kindOf(parts)
  if (!kind) logger.warn({ message: '解析群属性异常', extra: { groupId: id } })
  if (kind && kind !== groupType) return { groupType: kind, spaceId, gid: '', businessId }
  return { groupType, spaceId, gid: parts.at(-1)! }
}

/** The kind of a known form of id. */
export function kindOfId(id: string): string | undefined {
  const parts = id.split('_')
  return parts.length > 2 ? kindOf(parts) : undefined
}

export const spaceIdIn = (id: string): string => partsOf(id)[1] ?? ''

export const gidIn = (id: string): string => partsOf(id)[2] ?? ''
