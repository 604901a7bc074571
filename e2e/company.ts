import { afterAll } from 'vitest'
import { type Service, type ServiceOptions, startService } from '#service'
import { type ChatMember, chatPage, startMember } from './chatPage'
import { type ClientOptions, newProfile, removeProfile, startClient } from './client'
import { loginPage } from './loginPage'

type Company<Ids extends readonly number[]> = [Service, ...{ -readonly [Place in keyof Ids]: ChatMember }]

/**
 * For all stories of a file: the sample company's service, changed by `prepare`, and a client in which each of these
 * members is signed in.
 */
export async function startCompany<const Ids extends readonly number[]>(
  ids: Ids,
  prepare: (service: Service) => void = () => {},
  { samples, ...options }: ClientOptions & Pick<ServiceOptions, 'samples'> = {},
) {
  const service = await startService({ samples })
  prepare(service)
  const starts = ids.map(id => startMember(service.url, id, options))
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

/**
 * For all stories of a file: the service, and a member who is remembered. Each `start` gives him a client that goes on
 * where the last one has stopped; `first` has him signed in.
 */
export async function startReturning(member: number, options?: Parameters<typeof startService>[0]) {
  const service = await startService(options)
  const profile = newProfile()
  let stop = async () => {}
  async function start() {
    const client = await startClient({ service: service.url, profile })
    stop = client.stop
    return { ...chatPage(await client.page('index.html')), stop, stage: client.stage }
  }
  async function end() {
    await stop()
    await service.stop()
    await removeProfile(profile)
  }
  afterAll(end)
  try {
    const first = await start()
    await loginPage(first.page).enter(member, { remembered: true })
    return { service, start, first }
  } catch (error) {
    await end()
    throw error
  }
}
