import { fieldsOf, textOf } from '#common/json'
import { initParam } from '../container/initParam'
import { jxEnv } from '../environment'
import { ask } from '../http'
import { logger } from '../log'

interface Home {
  host: string
  /** Names the tenant where several share a service. */
  tenantGroup?: string
}

/** In ms. A question waits for this, when its robot is of another company. */
const patience = 8000

const homes = new Map<string, Home>()
const asked = new Map<string, Promise<Home>>()

/** Where a robot's questions go: to its tenant's service, or else to the user's own. */
export const homeOf = (tenant = ''): Home => homes.get(tenant) ?? { host: jxEnv.host ?? '' }

async function readHome(tenant: string): Promise<Home> {
  const reply = await ask({
    url: `${jxEnv.host}/ombra-craftel-mobile/mp/api/v1/tenant/${encodeURIComponent(tenant)}/domain`,
    headers: { vlt_access_token: initParam.vltAccessToken },
    signal: AbortSignal.timeout(patience),
  })
  const { workbenchUrl, tenantGroup } = fieldsOf(fieldsOf(reply).data)
  const host = textOf(workbenchUrl).replace(/\/$/, '')
  return {
    host: /^https?:/.test(host) ? host : homeOf().host,
    tenantGroup: textOf(tenantGroup) || undefined,
  }
}

/** Asks for it, once. Only robots of other tenants wait for that. */
export function findHome(tenant = ''): Promise<Home> {
  if (!tenant || tenant === initParam.tenantid) return Promise.resolve(homeOf())
  const known = asked.get(tenant)
  if (known) return known
  const answer = readHome(tenant).then(
    home => (homes.set(tenant, home), home),
    (error: unknown) => {
      logger.warn('查询机器人所在租户失败', { tenant, error })
      asked.delete(tenant)
      return homeOf()
    },
  )
  asked.set(tenant, answer)
  return answer
}
