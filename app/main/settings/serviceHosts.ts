import { type QorContext } from '#main/types'
import { type StageSettings } from '#constant/settings'

/** The hosts that pages call with the user's session: those of the deployment, and where the service moved them. */
export function serviceHosts(stage: StageSettings, { appDomains, apiDomains }: QorContext): string[] {
  const { domain, multidata } = apiDomains
  const addresses = [
    ...Object.values(stage),
    ...Object.values(appDomains),
    domain?.domainUrl,
    ...Object.values(multidata?.multidataUrl ?? {}),
  ]
  const hosts = addresses
    .filter((address): address is string => typeof address === 'string' && URL.canParse(address))
    .map(address => new URL(address).host)
  return [...new Set(hosts)].filter(Boolean)
}
