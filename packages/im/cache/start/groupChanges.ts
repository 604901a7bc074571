import { logger } from '#common/logger'
import type { GroupList } from '#im/client'
import type { GroupInfoRecord } from '#im/database'
import type { CacheRoot } from '../root'

/** Stores what the service said of the groups since a time, and then how far it told. */
export function storeGroupChanges(
  cache: CacheRoot,
  { roomItems = [], ts: time }: GroupList,
  since: number,
): void {
  const { callbacks: page, database } = cache
  const { digest, manager } = database
  const groups = roomItems.filter(({ id }) => id)
  const ids = groups.map(({ id }) => id)
  page.onRemoteGroupLoaded?.(ids)

  function saveTime() {
    if (time === undefined) return
    manager
      .saveTime({ keyword: 'groupTs', since, time })
      .catch((err: unknown) => logger.warn({ message: '保存群组时间戳失败', extra: { err } }))
  }
  if (!groups.length) return saveTime()

  void digest.insertGropinfo(groups as GroupInfoRecord[], {
    success() {
      saveTime()
      page.onGetGroupInfoList?.()
      page.onGetGroupInfoByImGroupId?.(ids)
    },
  })
  for (const { id, members } of groups) {
    if (!members) continue
    void digest.deleteGroupMembers({ groupId: id })
    void digest.insertGroupMemeber(members, id)
  }
}
