import { type DeploymentSettings, type StageSettings } from '#constant/settings'
import { stageSettings } from '#main/settings/deployment'
import { type QorContext } from '#main/types'

const addressesOf = ({ jira, ...stage }: StageSettings) => [...Object.values(stage), jira?.host]

/**
 * The hosts that pages call with the user's session: those of the deployment, the one that the user set, and where the
 * service moved them.
 */
export function serviceHosts(
  deployment: DeploymentSettings,
  { pcStage, appDomains, apiDomains }: Pick<QorContext, 'pcStage' | 'appDomains' | 'apiDomains'>,
  ownServer = process.env.KORVANE_DOMAIN,
): string[] {
  const { domain, multidata } = apiDomains
  const { production, global } = deployment.stages
  const stage = stageSettings(deployment, pcStage)
  const addresses = [
    ...addressesOf(stage),
    // the data centre abroad is a variant of production
    ...(stage === production ? addressesOf(global) : []),
    ownServer,
    ...Object.values(appDomains),
    domain?.domainUrl,
    ...Object.values(multidata?.multidataUrl ?? {}),
  ]
  const hosts = addresses
    .filter((address): address is string => typeof address === 'string' && URL.canParse(address))
    .map(address => new URL(address).host)
  return [...new Set(hosts)].filter(Boolean)
}
