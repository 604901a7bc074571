import { repeat } from '#common/clock'
import type { CacheRoot } from '../root'
import { attempt } from './attempt'
import { storeGroupChanges } from './groupChanges'
import { checkLocalCache } from './localCache'

/** Fills the managers, from the local database and from the service. Everything begins at once and ends in any order. */
export function loadModules(cache: CacheRoot): void {
  const { chat, callbacks: page } = cache
  const { INIT_LOAD_MODULE: wanted } = cache.getConfig()

  const load = (name: string, start: () => unknown) => attempt(chat, name, start)

  // the user waits for these, and the local database answers one question after the other
  if (wanted.DIGESTS) load('Init_load_Digest', () => loadDigests(cache))
  load('Init_load_Storage', () => checkLocalCache(cache))
  load('Init_load_Spaces', () => cache.getDigestManager().updateSpaceCache())
  if (wanted.FAVORITES) load('Init_load_Favorites', () => loadFavorites(cache))
  if (wanted.GROUPS) load('Init_load_Groups', () => loadGroups(cache))
  if (wanted.MSG_TPLS) {
    load('Init_load_MsgTpls', () =>
      cache.getMsgTplManager().initCache({
        getTemplates: page.getTemplates,
        localLoaded: page.onLocalMsgTpLoaded,
        remoteLoaded: page.onRemoteMsgTpLoaded,
      }),
    )
  }
  if (wanted.TODO_TYPES) {
    const types = cache.getTodoTypeManager()
    load('Init_load_TodoTypes', () => types.getRemote({ success: page.onRemoteTodoTypeLoaded }))
    load('Init_load_TodoTypes', () => types.initCache())
  }
  if (wanted.NOTIFY_TPLS) {
    load('Init_load_NotifyTpls', () =>
      cache.getNotifyTplManager().initCache({
        localLoaded: page.onLocalNotifyTpLoaded,
        remoteLoaded: page.onRemoteNotifyTpLoaded,
      }),
    )
  }
  if (wanted.PROFILE) {
    load('Init_load_Profile', () => cache.getProfileManager().getProfile({ success: page.onProfileLoaded }))
  }
  if (wanted.AUTO_PRESENCES) load('Auto_Presences', () => pollPresences(cache))
  load('Init_load_PubAccounts', () => chat.getBatchInfosWhileOnline())
  load('Init_load_LaterMessages', () => cache.getMessageManager().getLaterMessageIds())
}

const loadFavorites = (cache: CacheRoot) =>
  cache.getRosterManager().getFavoriteRosterList({ success: cache.callbacks.onFavoriteRostersLoaded })

const loadGroups = (cache: CacheRoot) =>
  cache.getGroupManager().initCache({ remoteLoaded: (...changes) => storeGroupChanges(cache, ...changes) })

/** What was written after the service made its list, and before the connection opened, comes by neither of them. */
function onceOnline(cache: CacheRoot, catchUp: () => void) {
  if (cache.chat.isOnline()) catchUp()
  else cache.catchUp = catchUp
}

function loadDigests(cache: CacheRoot) {
  const { chat, callbacks: page } = cache
  const digests = cache.getDigestManager()
  const isLive = chat.isOnline()
  let remoteExistDigestIds: string[] = []
  return digests.initCache({
    todoLoaded: page.onTodoDigestLoaded,
    remoteLoaded({ ts }, ids) {
      remoteExistDigestIds = ids
      page.onRemoteDigestLoaded?.()
      if (!isLive)
        onceOnline(cache, () => digests.getRemote({ timeStamp: ts, success: page.onRemoteDigestLoaded }))
    },
    urgentLoaded: page.onUrgentLoaded,
    error: err => chat.log(`获取服务器摘要失败${JSON.stringify(err)}`, 0),
    allDigestLoaded() {
      page.allDigestLoaded?.()
      digests.removeCachedDeletedDIgestIds()
      page.onGetActualOwnness?.()
      page.onGetGroupInfoByImGroupId?.()
      void digests.checkloclaDigestIsNeedUpdate({ remoteExistDigestIds })
    },
  })
}

/** Asks again and again who is online. */
function pollPresences(cache: CacheRoot) {
  const { START, INTERVAL } = cache.getConfig().AUTO_PRESENCES
  const ask = () => cache.getRosterManager().getRostersPresence({ success: cache.callbacks.onPresenceLoaded })
  cache.AutoPresencesTimer?.()
  cache.AutoPresencesTimer = cache.clock.after(START, () => {
    ask()
    cache.AutoPresencesTimer = repeat(cache.clock, INTERVAL, ask)
  })
}
