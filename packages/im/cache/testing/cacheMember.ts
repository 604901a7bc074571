import { memoryRecords } from '#common/keptRecords'
import { PageStorage, memoryStore } from '#common/storage'
import { createStoringMember } from '#im/client/testing/storingMember'
import type { Service } from '#service'
import { connectCache } from '..'
import type { CacheOptions } from '../pageCallbacks'

/**
 * A member of the sample company at the real local service, with a database file and the cache. A process has one
 * cache: whoever else takes part is a `createStoringMember`.
 *
 *     const service = await startService()
 *     const member = createCacheMember(service, 1001, { onMessage })
 *     await member.signIn()
 */
export function createCacheMember(service: Service, id: number, options: CacheOptions = {}, speed = 20) {
  const member = createStoringMember(service, id, {}, speed)
  const { chat, DBManager } = member
  const { clock } = chat.surroundings
  const changedLists: object[] = []
  const cache = connectCache({
    chat,
    database: DBManager,
    clock,
    idle: run => clock.after(1, () => run(() => true)),
    storage: new PageStorage(memoryStore()),
    kept: memoryRecords(),
    page: { changed() {}, changedList: list => void changedLists.push(list) },
  })
  const { hostname, port } = new URL(service.url)
  cache.init({
    onLine: (_, proceed) => proceed(),
    getAccessToken: () => service.control.tokens(id).accessToken,
    ...options,
    initSDK: {
      clientMark: 'pc',
      app: 'zeq',
      etp: 'drumlet',
      wsurl: hostname,
      wsport: port,
      origin: { im: service.url, dovHost: service.url },
    },
  })
  return {
    ...member,
    cache,
    changedLists,
    /** Signs out first, so that no answer comes after the end of the test. */
    leave() {
      cache.logout()
      member.leave()
    },
  }
}
