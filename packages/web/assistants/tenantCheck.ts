import { type Clock, systemClock } from '#common/clock'
import { growingPause } from '#common/growingPause'
import { isError } from '#http'
import { useUserStore } from '#web/base'
import { attempt } from '#common/attempt'

const window = 20 * 60_000
/** A list that did not come is asked for again sooner, at first. */
const pause = 60_000

/**
 * Keeps a list of the current tenant fresh: once in 20 minutes, also when the user leaves the tenant and comes back
 * meanwhile. `refresh` answers with nothing or an error when the list did not come. `stop` ends that until the next check.
 */
export function createTenantCheck(name: string, refresh: () => Promise<unknown>, clock: Clock = systemClock) {
  /** Tenant id → when its list is old. */
  const due = new Map<string, number>()
  const pauses = growingPause(pause, window)
  let cancel = () => {}

  function plan(delay: number) {
    cancel()
    cancel = clock.after(delay, () => void check())
  }

  async function check() {
    const tenantId = useUserStore().userInfo.tenant_id ?? ''
    const left = (due.get(tenantId) ?? 0) - clock.now()
    if (left > 0 && left <= window) return plan(left)
    due.set(tenantId, clock.now() + window)
    plan(window)
    const planned = cancel
    let list: unknown
    await attempt(name, async () => (list = await refresh()))
    if (list !== undefined && !isError(list)) return pauses.reset()
    const next = pauses.next()
    due.set(tenantId, clock.now() + next)
    if (cancel === planned) plan(next)
  }

  function stop() {
    cancel()
    cancel = () => {}
  }

  return { check, stop }
}
