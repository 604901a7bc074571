import { afterAll } from 'vitest'
import { type Service, startService } from '#service'
import { type ChatMember, startMember } from './chatPage'

type Company<Ids extends readonly number[]> = [Service, ...{ -readonly [Place in keyof Ids]: ChatMember }]

/**
 * For all stories of a file: the sample company's service, changed by `prepare`, and a client in which each of these
 * members is signed in.
 */
export async function startCompany<const Ids extends readonly number[]>(
  ids: Ids,
  prepare: (service: Service) => void = () => {},
) {
  const service = await startService()
  prepare(service)
  const starts = ids.map(id => startMember(service.url, id))
  async function end() {
    for (const start of await Promise.allSettled(starts))
      if (start.status === 'fulfilled') await start.value.stop()
    await service.stop()
  }
  afterAll(end)
  try {
    return [service, ...(await Promise.all(starts))] as unknown as Company<Ids>
  } catch (error) {
    // without stories there is nothing after them
    await end()
    throw error
  }
}
