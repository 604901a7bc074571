import { lang } from '#common/language'
import { TransferState } from '#common/transfer'
import { isError, serviceApi } from '#http'
import type { LibraryFile } from '#http/file'
import { libraryFileName } from '../library/libraryFileName'
import type { CloudPlace } from '../transfer/transferQueue'
import { SyncAction, type SyncFailure, failureOf, keepsBoth } from './failure'
import { type FileSyncRecord, isFolder, placeBelow } from './records'
import type { SyncStore } from './store'

const { COMPLETE, EXCEPTION } = TransferState
/** What became of a new name: `lost` where another item has it, or the cloud has this one no more. */
type Renaming = 'done' | 'failed' | 'lost'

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
      if (!folder.pid) return { transferMessage: await this.loseRoot(folder) }
      await this.make(folder)
    }
    const parent = this.store.parentOf(record)
    if (!parent?.fid) return { transferMessage: parent?.transferMessage }
    const holder = record.fid ? undefined : this.holderOf(record)
    if (holder && (await this.giveUpName(holder)) !== 'done')
      return { transferMessage: holder.transferMessage }
    const place = placeBelow(parent)
    const isMoved = record.bid !== place.bid || record.parentPath !== place.parentPath
    Object.assign(record, place)
    if (isMoved) await this.store.write(['parentPath', 'bid'], [record])
    return place
  }

  /** Nothing of a folder can go on whose place in the cloud was deleted. */
  async loseRoot(root: FileSyncRecord) {
    const message = lang('文库同步文件夹被删除')
    if (!root.deleted) await this.owner.onCloudRootGone(root, message)
    return message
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
    } else if (holder && (await this.giveUpName(holder)) !== 'done') {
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

  /** What the cloud calls the item, and the others beside it. */
  private async namesBeside(record: FileSyncRecord) {
    const bids = this.store.parentOf(record)?.fid
    const reply = bids ? await serviceApi.file.getFileInfoByBids({ bids }) : {}
    if (isError(reply)) return reply
    const items = Object.values(reply).flat()
    const isOwn = ({ fid }: LibraryFile) => String(fid) === String(record.fid)
    const nameOf = (item: LibraryFile) => libraryFileName({ ...item })
    return {
      own: items.filter(isOwn).map(nameOf)[0],
      others: new Set(items.filter(item => !isOwn(item)).map(nameOf)),
    }
  }

  /** Where its name is taken, the item goes on beside the one that has it, under a name of its own: "图(1)". */
  private async renameBeside(record: FileSyncRecord, taken: ReadonlySet<string>) {
    const ending = record.extension && !isFolder(record) ? `.${record.extension}` : ''
    const title = record.name.slice(0, record.name.length - ending.length)
    let name = record.name
    for (let count = 1; taken.has(name); count++) name = `${title}(${count})${ending}`
    const failure = failureOf(await serviceApi.file.syncRenameFolder({ ...record, name }))
    if (!failure) record.bindInfo.oldName = name
    return failure
  }

  private isEmpty = (record: FileSyncRecord) => isFolder(record) && this.store.within(record).length === 1

  /** Asks for the new name. A refusal says little: only the names that are there tell what it means. */
  private async askForName(
    record: FileSyncRecord,
    isWanted: boolean,
  ): Promise<{ failure?: SyncFailure; isLost?: boolean }> {
    const { bindInfo } = record
    const failure = failureOf(await serviceApi.file.syncRenameFolder(record))
    if (failure?.isPassing) return { failure }
    const names = failure && (await this.namesBeside(record))
    if (isError(names)) return { failure: failureOf(names) }
    // an earlier request may have done it, and its answer was lost
    if (!names || names.own === record.name) {
      delete bindInfo.oldName
      return {}
    }
    const isTaken = names.others.has(record.name)
    const isLost = isTaken || names.own === undefined
    bindInfo.oldName = names.own ?? bindInfo.oldName
    const staysBeside = isFolder(record)
      ? !this.isEmpty(record)
      : Number(bindInfo.conflictPolicy) === keepsBoth
    if (!isTaken || names.own === undefined || !staysBeside) return { failure, isLost }
    const taken = isWanted ? names.others.add(names.own) : names.others
    return { failure: await this.renameBeside(record, taken) }
  }

  /** Another item of the disk is to have the name that this one still has in the cloud. */
  private giveUpName = (holder: FileSyncRecord) => this.rename(holder, true)

  /** Gives the item of the cloud the name that it has on the disk. */
  async rename(record: FileSyncRecord, isWanted = false): Promise<Renaming> {
    if (this.store.isOver) return 'failed'
    const { failure, isLost } = await this.askForName(record, isWanted)
    if (failure && isLost && this.isEmpty(record)) {
      delete record.bindInfo.action
      delete record.bindInfo.oldName
      await this.makeEmpty([record])
      return record.state === COMPLETE ? 'done' : 'failed'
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
    if (!failure) return 'done'
    return isLost ? 'lost' : 'failed'
  }
}
