import { vi } from 'vitest'
import type { Service } from '#service'

/**
 * Lets something happen while an answer is on its way: the service has made it before, and it arrives afterwards.
 *
 *     await whileAnswering(service, path, () => cache.ask(), async () => { … })
 */
export async function whileAnswering(
  { control }: Service,
  path: string,
  ask: () => void,
  happen: () => Promise<unknown>,
): Promise<void> {
  let release = () => {}
  const held = new Promise<void>(done => (release = done))
  // on a busy machine the client may ask twice
  control.addRule({ path, worksFirst: true, held, times: 9 })
  control.forgetRequests()
  ask()
  await vi.waitUntil(() => control.requests().some(request => request.path === path))
  await happen()
  release()
}
