import { computed, shallowRef, triggerRef } from 'vue'
import { textOf } from '#common/json'
import { logger } from '#common/logger'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'
import type { NotifyRecord } from '#http/messageCenterRecords'
import { KWIMCache } from '#im/cache'
import { messageOf } from '#im/cache/notifications/statusChange'
import { DBManager } from '#im/database'
import { follow } from '#web/base'
import { pageSize, usePages } from '#web/shared/paging/usePages'
import {
  type Account,
  type NotifyFilters,
  compareNotices,
  fitsFilters,
  isOfCategory,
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
    isQuiet: true,
  })
  const { isWhole } = pages
  let withLaterChanges = notices.changes.begin()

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
    withLaterChanges = notices.changes.begin()
    const request = noticeRequest(filters.value, pageNo, vuexBridge.getLogonUser()?.member_id)
    const reply = await serviceApi.notifyCenter.queryNotifyList(request)
    if (!isError(reply) && reply.flag === 0) return reply.result ?? []
    logger.error({ message: '获取通知列表失败', extra: { res: reply, params: request } })
    throw reply
  }

  const ownCategory = ({ catid, cateid }: NotifyRecord) => catid || cateid

  function file(record: NotifyRecord) {
    const row = { ...record, id: textOf(record.notifyId), catid: ownCategory(record), room: account }
    KWIMCache.getMessageManager().updateCache(messageOf(row))
  }

  function take(page: NotifyRecord[]) {
    const isNew = page.some(({ notifyId }) => !loaded.value.has(textOf(notifyId)))
    const records = page.map(record =>
      withLaterChanges({ ...record, id: textOf(record.notifyId), room: account }),
    )
    if (records.length) void DBManager.notify.insertNotify(records)
    for (const record of records) {
      file(record)
      loaded.value.add(textOf(record.notifyId))
    }
    triggerRef(loaded)
    return { isNew, hasMore: page.length === pageSize }
  }

  /** What has changed while there was no connection. Time and search do not keep it out. */
  function merge(records: NotifyRecord[]) {
    const oldest = rows.value.at(-1)?.dateline ?? Infinity
    for (const record of records) {
      if (!isOfCategory({ catid: ownCategory(record) }, filters.value)) continue
      notices.removeCache(textOf(record.notifyId))
      file(record)
      // what is older comes with its page
      if (isWhole.value || Number(record.ctime) >= oldest) loaded.value.add(textOf(record.notifyId))
    }
    triggerRef(loaded)
    pages.goOn()
  }

  function restart() {
    KWIMCache.getMessageManager().removeMessageList(account)
    loaded.value = new Set()
    pages.restart()
  }

  return {
    ...pages,
    filters,
    rows,
    /** Another list: nothing of the one before stays. */
    change(changes: Partial<NotifyFilters>) {
      filters.value = { ...filters.value, ...changes }
      restart()
    },
    merge,
    /** Notifications were read, or marked as unread: others may wait behind what is loaded. */
    left: pages.goOn,
  }
}
