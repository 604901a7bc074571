import { computed, ref, shallowRef } from 'vue'
import { type Fields, fieldsOf, textOf } from '#common/json'
import { isError, serviceApi } from '#http'
import type { GroupFile } from '#http/groupFiles'
import { KWIMCache } from '#im/cache'
import type { ChatType } from '#im/client'
import { usePagedList } from '#web/shared/paging/usePagedList'
import type { FileChat } from './fileChat'
import { emptyFilter, filterQuery } from './fileFilter'
import { newestFirst } from './fileOrder'
import { type FileRow, toFileRow } from './fileRow'

export interface OpenFolder {
  fid: string
  name: string
  parent?: OpenFolder
}

interface FilePage {
  rows: readonly Fields[]
  /** Of the whole list. */
  total: number
}

const pageSize = 20
/** So many hits are shown at a time; so many come whole with the answer. */
const hitsAtOnce = 10
const wholeHits = 20

const withoutMarks = (title: string) => title.replaceAll(/<\/?em>/gi, '')

/** The files of a conversation, as far as they are loaded. An answer for an earlier folder, order or search is dropped. */
export function useFileList(chat: FileChat) {
  const folder = shallowRef<OpenFolder>()
  const keyword = ref('')
  const order = shallowRef(newestFirst)
  const filter = shallowRef(emptyFilter())
  /** Of a search, shown or not. */
  let hits: Fields[] = []

  const place = () => ({
    ...filterQuery(filter.value),
    groupId: chat.groupId,
    highlightLength: 100,
    fileFrom: chat.isProject ? 4 : 2,
    parentId: folder.value?.fid ?? '0',
    tenantIdOfGroup: chat.tenantId,
  })

  async function askLibrary(page: number) {
    const query = { ...place(), sort: order.value.code, page, count: pageSize }
    const reply = await serviceApi.contacts.getGroupFileList(query)
    return isError(reply) ? reply : { rows: reply.list ?? [], total: reply.total ?? 0 }
  }

  /** The service sends all hits at once, the later ones without their details. */
  async function askSearch(page: number) {
    if (page === 1) {
      const query = { ...place(), keyword: keyword.value, dirLocationFlag: folder.value ? 2 : 1 }
      const reply = await serviceApi.contacts.searchGroupFile(query)
      if (isError(reply)) return reply
      hits = (reply.list ?? []).map(hit => ({ ...hit, title: withoutMarks(hit.title) }))
    }
    const total = hits.length
    const from = (page - 1) * hitsAtOnce
    const rows = hits.slice(from, from + hitsAtOnce)
    if (from < wholeHits || !rows.length) return { rows, total }
    const fidList = rows.map(({ fid }) => textOf(fid))
    const reply = await serviceApi.contacts.searchGroupFileDetails({
      fidList,
      tenantIdOfGroup: chat.tenantId,
    })
    if (isError(reply)) return reply
    const details = new Map<unknown, GroupFile>(reply.list?.map(detail => [detail.fid, detail]))
    return { rows: rows.map(hit => ({ ...hit, ...details.get(hit.fid), title: hit.title })), total }
  }

  /** The cache asks for the next ones, and hands out all that it has. */
  const askShared = () =>
    new Promise<FilePage>((resolve, reject) =>
      KWIMCache.getFileManager().getSharedFiles({
        id: chat.id,
        type: chat.type as ChatType,
        fileType: '',
        success: answer =>
          resolve({
            rows: (answer.list ?? []).map(fieldsOf),
            total: 'isEnd' in answer && answer.isEnd === true ? 0 : Infinity,
          }),
        error: reject,
      }),
    )

  const list = usePagedList({
    event: '文件记录',
    ask(page) {
      if (keyword.value) return askSearch(page)
      return chat.hasLibrary ? askLibrary(page) : askShared()
    },
    read: ({ rows }) => rows,
    keyOf: file => toFileRow(file, chat).key,
    isMore: ({ total }, held) => held < total,
  })

  function beginWith(start: () => void) {
    if (!chat.hasLibrary) KWIMCache.getFileManager().removeFileList(chat.id)
    start()
  }
  /** Something else is wanted than what is shown. */
  const begin = () => beginWith(list.restart)

  return {
    ...list,
    rows: computed<FileRow[]>(() => list.data.value.map(file => toFileRow(file, chat))),
    folder,
    keyword,
    order,
    filter,
    begin,
    refresh: () => beginWith(list.refresh),
    /** The newest ones of the open folder, whatever is shown of it. */
    async newest() {
      const query = { ...place(), ...filterQuery(emptyFilter()), sort: newestFirst.code }
      const reply = await serviceApi.contacts.getGroupFileList({ ...query, page: 1, count: pageSize })
      return isError(reply) ? undefined : (reply.list ?? [])
    },
    search(text: string) {
      keyword.value = text.trim()
      begin()
    },
    enter({ fid, name }: FileRow) {
      folder.value = { fid, name, parent: folder.value }
      begin()
    },
    leave() {
      folder.value = folder.value?.parent
      begin()
    },
  }
}

export type FileList = ReturnType<typeof useFileList>
