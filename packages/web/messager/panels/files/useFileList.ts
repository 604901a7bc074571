/*
 * Loads a conversation's files and keeps them as raw records, which `rows` turns into rows for
 * display. Folder, keyword, order and filter are the inputs; nothing here watches them, so whoever
 * sets order or filter must call `begin` or `refresh` afterwards. Those two choose between a
 * keyword search and plain listing, and `loadMore` extends whichever is on. Each request goes
 * through `run`, where the work returns a function that changes the shared state, called only
 * while that request is still the newest.
 */
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { type Fields, fieldsOf, textOf } from '#common/json'
import { newestRequest } from '#common/newestRequest'
import { isError, serviceApi } from '#http'
import { type GroupFile } from '#http/groupFiles'
import { KWIMCache } from '#im/cache'
import { type ChatType } from '#im/client'
import { Toast } from '#web/base'
import { type FileChat } from './fileChat'
import { emptyFilter, filterQuery } from './fileFilter'
import { newestFirst } from './fileOrder'
import { type FileRow, toFileRow } from './fileRow'

/**
 * A chain from the open folder up to the outermost one entered; the root itself is no folder but
 * `undefined`.
 */
export interface OpenFolder {
  fid: string
  name: string
  parent?: OpenFolder
}

const pageSize = 20
/** So many hits are shown at a time; so many come whole with the answer. */
const hitsAtOnce = 10
const wholeHits = 20

/**
 * "<em>plan</em>.doc" becomes "plan.doc".
 */
const withoutMarks = (title: string) => title.replaceAll(/<\/?em>/gi, '')

/** The files of a conversation, as far as they are loaded. An answer for an earlier folder, order or search is dropped. */
export function useFileList(chat: FileChat) {
  const records = shallowRef<Fields[]>([])
  /** All hits of a search, of which the first are shown. */
  const hits = shallowRef<Fields[]>([])
  const folder = shallowRef<OpenFolder>()
  const keyword = ref('')
  const order = shallowRef(newestFirst)
  const filter = shallowRef(emptyFilter())
  const isLoading = ref(false)
  const isLoadingMore = ref(false)
  const hasFailed = ref(false)
  const newest = newestRequest()
  let page = 1
  let isEnd = false
  /** What has failed was the next page. */
  let isMoreMissing = false

  // Listing and searching share these fields, so both look at the same folder under the same
  // filter. Without an open folder the parent is '0'.
  const place = () => ({
    ...filterQuery(filter.value),
    groupId: chat.groupId,
    highlightLength: 100,
    fileFrom: chat.isProject ? 4 : 2,
    parentId: folder.value?.fid ?? '0',
    tenantIdOfGroup: chat.tenantId,
  })

  async function askLibrary(wanted: number) {
    const reply = await serviceApi.contacts.getGroupFileList({
      ...place(),
      sort: order.value.code,
      page: wanted,
      count: pageSize,
    })
    if (isError(reply)) throw reply
    const { list = [], total = 0 } = reply
    // The first page starts over, so a refresh replaces the list instead of adding to it.
    const before = wanted === 1 ? [] : records.value
    // a file that came in meanwhile pushes a known one onto the next page
    const known = new Set(before.map(({ fid }) => fid))
    const found = [...before, ...list.filter(({ fid }) => !known.has(fid))]
    // An empty page ends the list even if `total` promises more; otherwise `loadMore` would ask
    // forever. With 20 known and 20 answered, one of them a repeat, 39 are found: a total of 41
    // leaves more to ask for, a total of 39 does not.
    return { found, isEnd: !list.length || found.length >= total }
  }

  async function search() {
    const reply = await serviceApi.contacts.searchGroupFile({
      ...place(),
      keyword: keyword.value,
      dirLocationFlag: folder.value ? 2 : 1,
    })
    if (isError(reply)) throw reply
    return (reply.list ?? []).map(hit => ({ ...hit, title: withoutMarks(hit.title) }))
  }

  /** Hits that came short are filled before they are shown. */
  async function fillHits(from: number) {
    // With 10 shown the range is 20 to 20, so nothing is asked; with 20 shown it is 20 to 30, and
    // those ten are fetched.
    const short = hits.value.slice(Math.max(from, wholeHits), from + hitsAtOnce)
    if (!short.length) return hits.value
    const fidList = short.map(({ fid }) => textOf(fid))
    const reply = await serviceApi.contacts.searchGroupFileDetails({
      fidList,
      tenantIdOfGroup: chat.tenantId,
    })
    if (isError(reply)) throw reply
    const details = new Map<unknown, GroupFile>(reply.list?.map(detail => [detail.fid, detail]))
    // The title is put back last, because the details would otherwise replace the one already
    // cleared of marks.
    return hits.value.map(hit => ({ ...hit, ...details.get(hit.fid), title: hit.title }))
  }

  const askShared = () =>
    new Promise<{ found: Fields[]; isEnd: boolean }>((resolve, reject) =>
      KWIMCache.getFileManager().getSharedFiles({
        id: chat.id,
        type: chat.type as ChatType,
        fileType: '',
        success: answer =>
          resolve({
            found: (answer.list ?? []).map(fieldsOf),
            isEnd: 'isEnd' in answer && answer.isEnd === true,
          }),
        error: reject,
      }),
    )

  /** Tells of a failure once; the list offers to try again. */
  async function run(isWanted: () => boolean, work: () => Promise<() => void>) {
    hasFailed.value = false
    try {
      const show = await work()
      if (isWanted()) show()
    } catch (error) {
      if (!isWanted()) return
      hasFailed.value = true
      // Must be read here: `finally` clears the flag, and `retry` needs to know which kind of
      // request failed.
      isMoreMissing = isLoadingMore.value
      const message = isError(error) ? error.response.message : ''
      if (message) Toast(message)
    } finally {
      // A request that was overtaken leaves the flags alone, as they now belong to its successor.
      if (isWanted()) isLoading.value = isLoadingMore.value = false
    }
  }

  // Without a library the page number is not passed on; the answer then replaces the records
  // whole.
  function load(wanted: number) {
    const isWanted = newest.begin()
    return run(isWanted, async () => {
      const answer = await (chat.hasLibrary ? askLibrary(wanted) : askShared())
      return () => {
        page = wanted
        isEnd = answer.isEnd
        records.value = answer.found
      }
    })
  }

  function find() {
    const isWanted = newest.begin()
    return run(isWanted, async () => {
      const found = await search()
      return () => {
        hits.value = found
        records.value = found.slice(0, hitsAtOnce)
        // Ten hits end the list at once; with eleven, one is left for `showMoreHits`.
        isEnd = found.length <= hitsAtOnce
      }
    })
  }

  // Takes the next ten from the hits already held. The search itself is not repeated.
  function showMoreHits() {
    const isWanted = newest.begin()
    const shown = records.value.length
    return run(isWanted, async () => {
      const filled = await fillHits(shown)
      return () => {
        hits.value = filled
        records.value = filled.slice(0, shown + hitsAtOnce)
        isEnd = records.value.length === filled.length
      }
    })
  }

  /** From the first page on. What is shown stays until the answer is there. */
  function refresh() {
    if (!chat.hasLibrary) KWIMCache.getFileManager().removeFileList(chat.id)
    // A next page still under way is overtaken by this request and will not clear its own flag,
    // which would block `loadMore` from then on.
    isLoadingMore.value = false
    return keyword.value ? find() : load(1)
  }

  /** Something else is wanted than what is shown. */
  function begin() {
    records.value = []
    isLoading.value = true
    return refresh()
  }

  function loadMore() {
    if (isLoading.value || isLoadingMore.value || isEnd) return
    isLoadingMore.value = true
    return keyword.value ? showMoreHits() : load(page + 1)
  }

  onScopeDispose(newest.drop)

  return {
    rows: computed<FileRow[]>(() => records.value.map(file => toFileRow(file, chat))),
    folder,
    keyword,
    order,
    filter,
    isLoading,
    isLoadingMore,
    hasFailed,
    begin,
    refresh,
    loadMore,
    // A missing next page is asked for again alone. Otherwise the list starts over, with the
    // loading state only if no rows are left to look at.
    retry() {
      if (isMoreMissing) return loadMore()
      return records.value.length ? refresh() : begin()
    },
    search(text: string) {
      keyword.value = text.trim()
      return begin()
    },
    // The keyword stays, so during a search the same words are looked for inside the folder.
    enter({ fid, name }: FileRow) {
      folder.value = { fid, name, parent: folder.value }
      return begin()
    },
    // At the root this merely loads again.
    leave() {
      folder.value = folder.value?.parent
      return begin()
    },
  }
}

export type FileList = ReturnType<typeof useFileList>
