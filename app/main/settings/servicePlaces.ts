import type { ServicePlaces } from '#constant/serviceOrigins'
import type { Shell } from '#main/types'

/** Where the service is, as the shell knows. */
export const servicePlaces = ({ deployment, ctx }: Pick<Shell, 'deployment' | 'ctx'>): ServicePlaces => ({
  settings: deployment,
  stage: ctx.pcStage,
  ownServer: process.env.KORVANE_DOMAIN,
  appDomains: ctx.appDomains,
  apiDomains: ctx.apiDomains,
})
