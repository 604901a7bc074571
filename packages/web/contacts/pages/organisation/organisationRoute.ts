import type { Id } from '#http/requestParts'

/** Which organisation to show, and where in it to begin. */
export interface OrganisationQuery {
  qzId: Id
  tenantId: string
  qzName: string
  deptId?: Id
  from?: 'otherTenant'
}

export const organisationRoute = (query: OrganisationQuery) => ({
  path: `/main/contacts/org/${query.qzId}`,
  query: { ...query },
})
