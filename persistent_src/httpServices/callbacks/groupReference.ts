import { vuexBridge } from '#common/vuexBridge'
import { type Id, filled } from '../requestParts'

export interface Session {
  token?: string
  sign?: string
}

/** A group by its messaging id, its number and its space. */
export interface GroupReference extends Session {
  to?: string
  gid?: Id
  qz_id?: Id
  /** Neither an internal nor a project group: it has no number and no space. */
  isGeneralGroup?: boolean
}

/** How requests name the group, its space and the tenant that has it. */
export function groupFields({ to, gid, qz_id: space = '', isGeneralGroup }: GroupReference) {
  return filled({
    imGroupId: to,
    ...(!isGeneralGroup && { gid, qzId: space && Number(space) }),
    tenantId: vuexBridge.getTenantIdBySpaceId(space),
  })
}

export const sessionQuery = ({ token, sign }: Session) => filled({ accessToken: token, sign })
