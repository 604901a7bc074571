import { computed, shallowRef, triggerRef } from 'vue'
import { logger } from '#common/logger'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'
import type { NotifyRecord } from '#http/messageCenterRecords'
import { KWIMCache } from '#im/cache'
import { messageOf } from '#im/cache/notifications/statusChange'
import { DBManager } from '#im/database'
import { follow } from '#web/base'
import { usePages } from '../centre/usePages'
import {
  type Account,
  type NotifyFilters,
  compareNotices,
  fitsFilters,
  noTime,
  noticeRequest,
} from './filters'

const idOf = ({ id, notifyId }: { id: string; notifyId?: string }) => notifyId || id

/**
 * The notifications of an account that are read, or are not, as far as they are loaded, with those that have come
 * since. They live in the cache, which pushes change; the list is what there fits it.
 */
export function useNotices(account: Account) {
  const notices = KWIMCache.getNotifyManager()
  const filters = shallowRef<NotifyFilters>({
    account,
    readType: 'unread',
    time: noTime,
    keywords: '',
    readSort: 'ctime',
  })
  const loaded = shallowRef(new Set<string>())
  const pages = usePages({
    event: '获取通知列表',
    ask: askPage,
    take,
    held: (): number => rows.value.length,
  })
  const { isLoading, hasFailed, isEnd, isWhole } = pages

  const rows = computed(() => {
    const { readType } = filters.value
    // asked for once, the list is there to be followed
    notices.getMessageList(account, readType)
    const lists = readType === 'read' ? notices.readList : notices.unReadList
    const sorted = [...follow(lists.get(account)!).getAll()].sort(compareNotices(filters.value))
    // read also while nothing is present: a page shows as soon as it is filed
    const ids = loaded.value
    const isListed = (notice: { id: string; notifyId?: string }) => ids.has(idOf(notice))
    const last = isWhole.value ? sorted.length : sorted.findLastIndex(isListed)
    // What lies beyond the loaded part comes with its page.
    return sorted.filter(
      (notice, index) => isListed(notice) || (index <= last && fitsFilters(notice, filters.value)),
    )
  })

  async function askPage(pageNo: number): Promise<NotifyRecord[]> {
    const request = noticeRequest(filters.value, pageNo, vuexBridge.getLogonUser()?.member_id)
    const reply = await serviceApi.notifyCenter.queryNotifyList(request)
    if (!isError(reply) && reply.flag === 0) return reply.result ?? []
    logger.error({ message: '获取通知列表失败', extra: { res: reply, params: request } })
    throw reply
  }

  function take(page: NotifyRecord[]): boolean {
    const isNew = page.some(({ notifyId }) => !loaded.value.has(notifyId))
    const records = page.map(record => ({ ...record, id: record.notifyId, room: account }))
    if (records.length) void DBManager.notify.insertNotify(records)
    for (const record of records) {
      KWIMCache.getMessageManager().updateCache(
        messageOf({ ...record, catid: record.catid || record.cateid, room: account }),
      )
      loaded.value.add(record.id)
    }
    triggerRef(loaded)
    return isNew
  }

  function restart() {
    KWIMCache.getMessageManager().removeMessageList(account)
    loaded.value = new Set()
    pages.restart()
  }

  return {
    filters,
    rows,
    isLoading,
    hasFailed,
    isEnd,
    /** Another list: nothing of the one before stays. */
    change(changes: Partial<NotifyFilters>) {
      filters.value = { ...filters.value, ...changes }
      restart()
    },
    loadMore: pages.loadMore,
    retry: pages.retry,
    /** Notifications were read, or marked as unread: others may wait behind what is loaded. */
    left: pages.goOn,
  }
}
