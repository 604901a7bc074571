import { YesNo } from '#common/constants'

/** The service writes one and the same id as a text here and as a number there: compare ids as texts. */
export type Id = string | number

/** For whom a request is made. Left out, it is made for the signed-in tenant. */
export interface TenantScope {
  tenantId?: string
}

/** The same by one of the tenant's spaces. */
export interface SpaceScope {
  qzId?: Id
}

/** Social entities belong to no tenant: the portal alone knows them. */
export interface EntityScope {
  entityType?: number | string
}

export const ofEntity = ({ entityType }: EntityScope) => ({ notMultiple: Number(entityType) === YesNo.YES })

export interface Paging {
  pageNum: number
  pageSize: number
}

/** A member as lists of people show one. */
export interface PersonEntry {
  memberId: Id
  vltUserId?: string
  avatar?: string
  userName?: string
  dutyName?: string
}

/** Leaves out what is empty: some services take an empty value for a condition. */
export const filled = <Fields extends object>(fields: Fields) =>
  Object.fromEntries(
    Object.entries(fields).filter(([, value]) => value !== undefined && value !== null && value !== ''),
  ) as Partial<Fields>
