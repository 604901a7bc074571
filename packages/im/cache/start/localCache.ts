import { fieldsOf } from '#common/json'
import type { CacheRoot } from '../root'

/** Lists that earlier versions kept in the page's storage, by user. */
const keptByUser = [
  'TQE_VERSION_',
  'TQE_GROUP_TIME_',
  'TQE_GROUP_',
  'TQE_DIGEST_TIME_',
  'TQE_DIGEST_',
  'TQE_ROSTER_',
  'TQE_PUBACCOUNT_',
]

/** Keeps what the page's storage holds of the users who were here last, and of this version alone. */
export function checkLocalCache(cache: CacheRoot): void {
  const { chat, clock, storage } = cache
  const { LOCAL_CACHE_VERSION, LOCAL_CACHE_MAXSIZE } = cache.getConfig()
  const user = chat.getUserNode()
  const versionKey = `TQE_VERSION_${user}`
  const usersKey = `TQE_CACHE_RECORDS_${chat.getAppkey().slice(1)}`

  function forget(node: string) {
    for (const key of keptByUser) storage.remove(key + node)
    storage.remove('TQE_MSG_TPL')
  }

  const others = Object.entries(fieldsOf(storage.get(usersKey)))
    .filter(([id]) => id !== user)
    .map(([id, record]) => ({ id, dateline: Number(fieldsOf(record).dateline) || 0 }))
    .toSorted((one, other) => other.dateline - one.dateline)
  const users = [{ id: user, dateline: clock.now() }, ...others]
  for (const { id } of users.slice(LOCAL_CACHE_MAXSIZE)) forget(id)
  storage.set(usersKey, Object.fromEntries(users.slice(0, LOCAL_CACHE_MAXSIZE).map(one => [one.id, one])))

  if (String(storage.get(versionKey)) === LOCAL_CACHE_VERSION) return
  forget(user)
  storage.set(versionKey, LOCAL_CACHE_VERSION)
}
