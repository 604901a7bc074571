import { lang } from '#common/language'
import { TransferState } from '#common/transfer'
import { isError, serviceApi } from '#http'
import { libraryFileName } from '../library/libraryFileName'
import { type CloudPlace } from '../transfer/transferQueue'
import { SyncAction, type SyncFailure, failureOf, keepsBoth } from './failure'
import { type FileSyncRecord, isFolder, placeBelow } from './records'
import { type SyncStore } from './store'

const { COMPLETE, EXCEPTION } = TransferState
const placeColumns = ['fid', 'parentPath', 'bid', 'state', 'transferMessage', 'bind'] as const

interface Owner {
  /** The folder of the cloud for a chosen folder is not there any more. */
  onCloudRootGone: (root: FileSyncRecord, message: string) => Promise<void>
  /** A step failed that may go well the next time. */
  onPassing: (record: FileSyncRecord) => void
}

/** The folders of the cloud: made where they are missing, renamed after those of the disk. */
export class CloudFolders {
  /** Several files may wait for the same folder. */
  private readonly making = new Map<string, Promise<void>>()

  constructor(
    private readonly store: SyncStore,
    private readonly owner: Owner,
  ) {}

  fail(record: FileSyncRecord, { message, actions, isPassing }: SyncFailure) {
    record.state = EXCEPTION
    record.transferMessage = message
    record.bindInfo.availableActions = actions
    if (isPassing) this.owner.onPassing(record)
  }

  /** Where a file or folder goes; the folders above that are missing are made, the outermost first. */
  async placeOf(record: FileSyncRecord): Promise<CloudPlace> {
    const missing: FileSyncRecord[] = []
    let above = this.store.parentOf(record)
    for (; above && !above.fid; above = this.store.parentOf(above)) missing.unshift(above)
    for (const folder of missing) {
      if (this.store.isOver) return {}
      if (!folder.pid) {
        const transferMessage = lang('文库同步文件夹被删除')
        await this.owner.onCloudRootGone(folder, transferMessage)
        return { transferMessage }
      }
      await this.make(folder)
    }
    const parent = this.store.parentOf(record)
    if (!parent?.fid) return { transferMessage: parent?.transferMessage }
    const holder = record.fid ? undefined : this.holderOf(record)
    if (holder && !(await this.rename(holder))) return { transferMessage: holder.transferMessage }
    const place = placeBelow(parent)
    const isMoved = record.bid !== place.bid || record.parentPath !== place.parentPath
    Object.assign(record, place)
    if (isMoved) await this.store.write(['parentPath', 'bid'], [record])
    return place
  }

  private make(folder: FileSyncRecord): Promise<void> {
    const making = this.making.get(folder.fileId)
    if (making) return making
    const made = this.ask(folder).finally(() => this.making.delete(folder.fileId))
    this.making.set(folder.fileId, made)
    return made
  }

  /** The cloud still knows another item by this name: it has to take its new one first. */
  holderOf = (record: FileSyncRecord) =>
    this.store.besides(record, ({ bindInfo }) => bindInfo.oldName === record.name)

  private async ask(folder: FileSyncRecord) {
    const parent = this.store.parentOf(folder)
    const holder = parent?.fid && !folder.fid ? this.holderOf(folder) : undefined
    if (!parent?.fid) {
      // its own failure was the one before
      const { state = EXCEPTION, transferMessage = '' } = parent ?? {}
      Object.assign(folder, { state, transferMessage })
    } else if (holder && !(await this.rename(holder))) {
      this.fail(folder, { message: holder.transferMessage, actions: [SyncAction.RETRY], isPassing: true })
    } else {
      Object.assign(folder, placeBelow(parent))
      const { name } = folder
      const reply = await serviceApi.file.syncCreateFolder(folder, folder.bindInfo.rootFid ?? '')
      const failure = failureOf(reply)
      if (failure) this.fail(folder, failure)
      else {
        const { fid = '' } = reply as { fid?: string }
        Object.assign(folder, { fid, state: COMPLETE, transferMessage: '' })
        this.store.reclaim(folder)
        // it was renamed meanwhile
        if (folder.name !== name) {
          Object.assign(folder.bindInfo, { action: 'rename', oldName: name })
          await this.rename(folder)
        }
      }
    }
    await this.store.write(placeColumns, [folder])
    this.store.listener.onRecord(folder)
  }

  /** Folders without anything in them come by themselves; the service takes one that it has already. */
  async makeEmpty(folders: readonly FileSyncRecord[]) {
    for (const folder of folders) {
      if (this.store.isOver) return
      if (!folder.pid) continue
      const { bid } = await this.placeOf(folder)
      if (!bid) return
      await this.make(folder)
      const root = this.store.rootOf(folder)
      await this.store.settle(root)
      if (folder.state === EXCEPTION) await this.mark(root)
    }
  }

  /** Nothing is known of the folder's files: it shows that something in it has failed. */
  private async mark(root: FileSyncRecord | undefined) {
    if (!root || root.deleted) return
    root.state = EXCEPTION
    await this.store.write(['state'], [root])
    this.store.listener.onRoots()
  }

  /** The next free name when the cloud has another item of this one's: "图(1)". */
  private async freeNameFor(record: FileSyncRecord): Promise<string | undefined> {
    const bids = this.store.parentOf(record)?.fid
    const reply = bids ? await serviceApi.file.getFileInfoByBids({ bids }) : {}
    if (isError(reply)) return
    const taken = Object.values(reply)
      .flat()
      .map(item => libraryFileName({ ...item }))
    const ending = record.extension && !isFolder(record) ? `.${record.extension}` : ''
    const title = record.name.slice(0, record.name.length - ending.length)
    let name = record.name
    for (let count = 1; taken.includes(name); count++) name = `${title}(${count})${ending}`
    return name === record.name ? undefined : name
  }

  /** Where its name is taken, the item goes on beside the one that has it, under a name of its own. */
  private async renameBeside(record: FileSyncRecord, failure: SyncFailure): Promise<SyncFailure | undefined> {
    const name = await this.freeNameFor(record)
    if (!name) return failure
    const again = failureOf(await serviceApi.file.syncRenameFolder({ ...record, name }))
    if (!again) record.bindInfo.oldName = name
    return again
  }

  /** Gives the item of the cloud the name that it has on the disk. */
  async rename(record: FileSyncRecord): Promise<boolean> {
    if (this.store.isOver) return false
    let failure = failureOf(await serviceApi.file.syncRenameFolder(record))
    if (!failure) delete record.bindInfo.oldName
    const isEmptyFolder = isFolder(record) && this.store.within(record).length === 1
    const staysBeside = isFolder(record) || Number(record.bindInfo.conflictPolicy) === keepsBoth
    if (failure && !failure.isPassing && !isEmptyFolder && staysBeside)
      failure = await this.renameBeside(record, failure)
    if (failure && !failure.isPassing && isEmptyFolder) {
      delete record.bindInfo.action
      delete record.bindInfo.oldName
      await this.makeEmpty([record])
      return record.state === COMPLETE
    }
    if (failure) {
      this.fail(record, failure)
      record.bindInfo.action = 'rename'
    } else {
      delete record.bindInfo.action
      delete record.bindInfo.availableActions
      record.transferMessage = ''
      if (record.state === EXCEPTION) record.state = COMPLETE
    }
    await this.store.write(['transferMessage', 'bind', 'state'], [record])
    this.store.listener.onRecord(record)
    const root = this.store.rootOf(record)
    if (failure) await this.mark(root)
    else await this.store.settle(root)
    return !failure
  }
}
