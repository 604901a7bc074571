import { computed, onScopeDispose, ref, shallowRef, triggerRef } from 'vue'
import { logger } from '#common/logger'
import { newestRequest } from '#common/newestRequest'
import { untilAnswered } from '#common/untilAnswered'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'
import type { NotifyRecord } from '#http/messageCenterRecords'
import { KWIMCache } from '#im/cache'
import { messageOf } from '#im/cache/notifications/statusChange'
import { DBManager } from '#im/database'
import { follow } from '#web/base'
import {
  type Account,
  type NotifyFilters,
  compareNotices,
  fitsFilters,
  noTime,
  noticeRequest,
  pageSize,
} from './filters'

interface Answer {
  success: (page: NotifyRecord[], pageNo: number) => void
  error: (reason: unknown) => void
}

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
  const isLoading = ref(true)
  const hasFailed = ref(false)
  const isEnd = ref(false)
  const newest = newestRequest()

  const rows = computed(() => {
    const { readType } = filters.value
    // asked for once, the list is there to be followed
    notices.getMessageList(account, readType)
    const lists = readType === 'read' ? notices.readList : notices.unReadList
    const sorted = [...follow(lists.get(account)!).getAll()].sort(compareNotices(filters.value))
    const isListed = (notice: { id: string; notifyId?: string }) => loaded.value.has(idOf(notice))
    const last = isEnd.value ? sorted.length : sorted.findLastIndex(isListed)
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

  /** Notifications have come and gone since the last page, so pages are counted from what is there. */
  const nextPage = () => Math.floor(rows.value.length / pageSize) + 1

  /** Asks until the service answers, or until the user wants another list. */
  function load(pageNo = nextPage(), isFurther = false) {
    const isWanted = newest.begin()
    isLoading.value = true
    const ask = ({ success, error }: Answer) =>
      void askPage(pageNo).then(page => success(page, pageNo), error)
    untilAnswered<Answer>(
      ask,
      {
        success(page) {
          if (!isWanted()) return
          isLoading.value = hasFailed.value = false
          const isNew = take(page)
          if (page.length === pageSize && !isNew && !isFurther) return load(pageNo + 1, true)
          if (page.length < pageSize || !isNew) isEnd.value = true
        },
        error: () => void (hasFailed.value = true),
      },
      { event: '获取通知列表', isWanted },
    )
  }

  function restart() {
    KWIMCache.getMessageManager().removeMessageList(account)
    loaded.value = new Set()
    isEnd.value = hasFailed.value = false
    load(1)
  }
  onScopeDispose(newest.drop)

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
    loadMore() {
      if (!isLoading.value && !isEnd.value) load()
    },
    retry: () => load(),
    /** Notifications were read, or marked as unread: others may wait behind what is loaded. */
    left: () => void (isEnd.value = false),
  }
}
