import { watch } from 'vue'
import { $eventbus } from '#common/eventbus'
import { logger } from '#common/logger'
import { newestRequest } from '#common/newestRequest'
import type { MessageHit, MessageHitGroup, SearchCategory, SearchHost, Trigger } from '../types'
import { pageSize } from './categories'
import { goToMessage } from './hitActions'
import {
  type MessageQuery,
  type Pages,
  getGlobalMessageTotals,
  queryOf,
  readConversation,
  readEverywhere,
} from './messagePages'
import type { CategoryRuns } from './runs'

interface Parts {
  host: SearchHost
  runs: CategoryRuns
  /** The record that is shown now. */
  category: () => SearchCategory<'message'>
}

interface Search {
  query: MessageQuery
  groups: Pages<MessageHitGroup>
  isWanted: () => boolean
  /** Set once counting has failed. */
  isUncounted?: boolean
  /** The conversation whose hits are shown one by one. */
  chat?: Pages<MessageHit>
}

/** Looks for messages in all conversations at once, and then in the one that the user opens. */
export function messageSearch({ host, runs, category }: Parts) {
  let current: Search | undefined
  let isCounting = false
  /** Of several hits that were clicked, the last one opens. */
  const opening = newestRequest(() => current)

  function show({ groups, chat }: Search) {
    const record = category()
    const { hits, hasMore } = chat ?? groups
    record.isExpandedByOppositeId = Boolean(chat)
    record.totalData = hits
    record.allData = hits.slice(0, record.allCount)
    record.data = hits.slice(0, record.count)
    record.noMore = !hasMore && hits.length <= record.count
    record.allNoMore = !hasMore && hits.length <= record.allCount
  }

  /** Rows that are not shown, or all of one busy conversation, must not end the list. */
  async function readOn(search: Search, pages: Pages<unknown>) {
    const { isWanted } = search
    const isShown = () => isWanted() && pages === (search.chat ?? search.groups)
    pages.isReading = true
    try {
      do {
        await pages.read()
        if (!isWanted()) return
        if (!isShown()) continue
        show(search)
        if (pages.hits.length) category().isLoading = false
        void countShown()
      } while (pages.hasMore && pages.hits.length < category().allCount)
    } finally {
      pages.isReading = false
    }
  }

  /** Counting takes far longer than finding: only what is on show is counted, once it shows. */
  async function countShown() {
    const search = current
    if (!search || isCounting || search.isUncounted) return
    const { data, allData } = category()
    const shown = new Set((host.selectedTab === 'all' ? data : allData).map(hit => hit.oppositeId))
    const keys = search.groups.hits.filter(({ key, isCounted }) => !isCounted && shown.has(key))
    if (!keys.length || search.chat) return
    isCounting = true
    await count(
      search,
      keys.map(({ key }) => key),
    )
    isCounting = false
    void countShown()
  }

  async function count(search: Search, keys: string[]) {
    try {
      const totals = await getGlobalMessageTotals(search.query, keys)
      search.groups.hits = search.groups.hits.map(group =>
        keys.includes(group.key)
          ? { ...group, isCounted: true, total: Math.max(totals[group.key] ?? 0, group.items.length) }
          : group,
      )
      if (search.isWanted()) show(search)
    } catch (error) {
      search.isUncounted = true
      logger.warn({ message: '统计消息搜索结果失败', extra: { error } })
    }
  }
  watch(() => host.selectedTab, countShown)

  /** The newest search begins at once, whatever is on its way. */
  async function search(isQuiet = false): Promise<void> {
    const record = category()
    const isWanted = runs.begin(record, isQuiet)
    const query = queryOf(host)
    record.allCount = pageSize
    // asked again, it leaves the conversation open that the user looks into
    const chat = isQuiet ? current?.chat : undefined
    current = query && { query, groups: readEverywhere(query), isWanted, chat }
    if (!current) {
      Object.assign(record, { data: [], allData: [], totalData: [], isExpandedByOppositeId: false })
      return runs.end(record)
    }
    try {
      await readOn(current, current.groups)
      if (isWanted()) runs.end(record)
    } catch (error) {
      if (!isWanted()) return
      logger.error({ message: '搜索本地消息失败', extra: { error } })
      if (!current.groups.hits.length) show(current)
      runs.end(record, true)
      runs.retry(record, () => void search(true))
    }
  }

  async function nextPage() {
    if (!current) return
    const pages = current.chat ?? current.groups
    if (pages.isReading) return
    category().allCount += pageSize
    show(current)
    void countShown()
    if (!pages.hasMore || pages.hits.length >= category().allCount) return
    try {
      await readOn(current, pages)
    } catch (error) {
      logger.warn({ message: '搜索本地消息失败', extra: { error } })
    }
  }

  async function openGlobalMessageAggregate(
    search: Search,
    { key, total }: MessageHitGroup,
    isWanted: () => boolean,
  ) {
    const chat = readConversation(search.query, key)
    await chat.read()
    if (!isWanted()) return
    search.chat = chat
    category().allCount = pageSize
    show(search)
    $eventbus.$emit('onViewAggregateMsg', { text: `共${total}条相关记录` })
    if (host.selectedTab === 'all') $eventbus.$emit('onSelectedTab', 'message')
  }

  function openMessage({ oppositeId, type }: MessageHit | MessageHitGroup, message: MessageHit) {
    const { keyword } = host
    void goToMessage(oppositeId, type, message)
    $eventbus.$emit('onSaveSearchRecord', keyword)
  }

  return {
    search,
    nextPage,

    /** A conversation with several hits shows them first. */
    async open(hit: MessageHit | MessageHitGroup, trigger?: Trigger) {
      const isNewest = opening.begin()
      if (!('items' in hit)) return openMessage(hit, hit)
      if (trigger instanceof Event) trigger.stopPropagation()
      const search = current
      if (!search) return
      const isWanted = () => isNewest() && search.isWanted()
      if (!hit.isCounted) await count(search, [hit.key])
      // the user may look for something else by now, or have left
      if (!isWanted()) return
      const group = search.groups.hits.find(({ key }) => key === hit.key) ?? hit
      if (group.total <= 1) return openMessage(group, group.items[0]!)
      try {
        await openGlobalMessageAggregate(search, group, isWanted)
      } catch (error) {
        logger.error({ message: '搜索本地消息失败', extra: { error } })
      }
    },

    restoreGlobalMessageAggregate() {
      if (!current?.chat) return
      current.chat = undefined
      category().allCount = pageSize
      show(current)
      void countShown()
    },
  }
}
