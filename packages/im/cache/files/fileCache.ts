/*
 * Keeps the shared files twice: by message id in the cache itself, and by conversation in
 * `fileList`, where they are sorted. `updateCache` fills both and works out from the owners which
 * conversation a file belongs to. `getSharedFiles` sends the service's answers through it and uses
 * the number of files cached for the conversation to find the next page and the end. Removal has
 * to touch both places, or a file would linger in one of them.
 */
import { BaseList, CHAT_TYPE, type Callbacks, type ChatType, type SharedFiles } from '#im/client'
import { KWIMCache } from '../cache'
import { inSession } from '../session'
import type { FileUpdate, Peer } from '../types'
import { IMFileRecord } from './fileRecord'
import { addUploadFile, sendFileMessage } from './uploads'

export type { LocalFile, UploadedFile } from './uploads'

export interface SharedFilesQuery {
  /** The conversation. */
  id: string
  type: ChatType
  fileType?: 'file' | 'image' | 'microvideo' | ''
  /**
   * Zero counts as not given when a next page is loaded: the cached files are then skipped.
   */
  start?: number
  size?: number
  creator?: string[]
  startDate?: string
  endDate?: string
  /** The caller wants the service's answer as it is. */
  directUseInView?: boolean
}

type Owner = NonNullable<FileUpdate['owner']>[number]

/**
 * Asks the manager for that type with the id alone. A type that is neither group nor public
 * account is taken for a person.
 */
function peerOf({ id, type }: Owner): Peer | undefined {
  if (type === CHAT_TYPE.GROUP_CHAT) return KWIMCache.getGroupManager().updateCache({ id })
  if (type === CHAT_TYPE.PUB_ACCOUNT) return KWIMCache.getPubAccountManager().updateCache({ id })
  return KWIMCache.getRosterManager().updateCache({ id })
}

const newestFirst = (one: IMFileRecord, other: IMFileRecord) => other.dateline - one.dateline

/** The files that were shared in conversations, by the ids of their messages. */
export class FileCache extends BaseList<IMFileRecord> {
  /** By conversation, the newest first. */
  readonly fileList = new BaseList<BaseList<IMFileRecord>>()

  readonly addUploadFile = addUploadFile
  readonly sendFileMessage = sendFileMessage

  updateCache(update: FileUpdate): IMFileRecord | undefined {
    const { id, owner = [] } = update
    if (!id) return
    const known = this.get(id)
    const record = known ?? new IMFileRecord()
    record.build(update)
    if (!known) this.set(id, record)
    // The other party named in the update comes first, then the one already known, and the user
    // last. An update without owners therefore leaves the file in its conversation.
    record.opposite = this.findConversation(owner) ?? record.opposite ?? this.findOwn(owner)
    if (record.opposite) this.addToConversation(record.opposite.id, record)
    KWIMCache.changed(record)
    return record
  }

  private findConversation(owner: readonly Owner[]): Peer | undefined {
    // Searches from the end, so of two owners who are both not the user, the later one decides. If
    // the user is the only one named, nothing is found and `updateCache` falls back on the other
    // ways.
    const other = owner.findLast(({ id }) => id !== KWIMCache.chat.getUserID())
    return other && peerOf(other)
  }

  /** In the chat with oneself, both sides are the user. */
  private findOwn([first]: readonly Owner[]): Peer | undefined {
    return first && KWIMCache.getRosterManager().updateCache({ id: first.id })
  }

  private addToConversation(conversationId: string, record: IMFileRecord): void {
    const list = this.fileList.get(conversationId) ?? this.fileList.set(conversationId, new BaseList())!
    // Placed by date on every update, not just when the file is new.
    list.setInOrder(record.id, record, newestFirst)
    KWIMCache.changedList(list)
  }

  /** Loads files from the service: those that follow the cached ones, unless the caller says which. */
  getSharedFiles({
    directUseInView,
    success,
    error,
    ...query
  }: SharedFilesQuery & Callbacks<SharedFiles | { isEnd: boolean; list: IMFileRecord[] }>): void {
    const { id, type, fileType, creator = [], start } = query
    if (!id || !type) return error?.()
    // A function, because the number is needed both before the request and after the answer has
    // been added.
    const cached = () => this.fileList.get(id)?.length ?? 0
    // With 20 files cached and no `start`, the next page begins at 20. Images and direct queries
    // start where the caller says, as the cached number covers files of whatever kind.
    const isNextPage = !directUseInView && fileType !== 'image'
    KWIMCache.chat.getSharedFiles({
      ...query,
      fileType: fileType || undefined,
      creator,
      start: isNextPage ? start || cached() : start,
      success: inSession(answer => {
        // Returns before the cache is touched, so these files do not shift the start of the next
        // page.
        if (directUseInView) return success?.(answer)
        for (const file of answer.list ?? []) this.updateCache(file)
        // If the service counts 45, then 40 cached files are not the end and 45 are. With nothing
        // cached it is not called the end, even for a total of 0.
        const isEnd = cached() > 0 && Number(answer.total) <= cached()
        // Hands over a copy of everything cached for the conversation, not just the page that has
        // arrived.
        success?.({ isEnd, list: [...(this.getFileList(id) ?? [])] })
      }),
      error,
    })
  }

  getFileList(conversationId: string): IMFileRecord[] | undefined {
    const list = this.fileList.get(conversationId)
    // An empty list is reported as undefined, the same as one that was never loaded.
    return list?.length ? list.getAll() : undefined
  }

  removeFileList(conversationId: string): void {
    const list = this.fileList.get(conversationId)
    if (!list) return
    // The ids come from the conversation's list while the files leave the main one, so the loop
    // does not change what it walks through.
    for (const id of list.keys()) this.remove(id)
    this.fileList.remove(conversationId)
    KWIMCache.changedList(list)
  }

  removeCache(id: string): void {
    // Has to be looked up first: once the record is removed, nothing leads from its id to the
    // conversation.
    const list = this.fileList.get(this.get(id)?.opposite?.id ?? '')
    this.remove(id)
    if (!list?.get(id)) return
    list.remove(id)
    KWIMCache.changedList(list)
  }

  destory(): void {
    this.clear()
    this.fileList.clear()
  }
}
