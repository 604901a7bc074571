import { type Clock, repeat } from '#common/clock'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { TransferState } from '#common/transfer'
import { isError, serviceApi } from '#http'
import { separator } from '#web/shared/local-files/scanLocalPaths'
import type { TransferTools } from '../transfer/tools'
import { type SyncDecision, decisions, failureOf } from './failure'
import { LocalChanges } from './localChanges'
import { type FileSyncRecord, isFolder, rootRecord } from './records'
import { scanPaths } from './scanFolder'
import { type SyncListener, SyncStore, folderHolds } from './store'
import { type StartOptions, Uploads } from './uploads'
import type { WatcherTools } from './watch/folderWatcher'
import { FolderWatcherManager } from './watch/folderWatcherManager'

const { SUSPENDING, WAITING, UPLOADING, COMPLETE, IGNORE } = TransferState

const mostRoots = 10
/** So often a folder that is away is looked for. */
const awayLook = 10_000

/** What the user has chosen for a folder. */
export interface SyncChoice {
  path: string
  watchFiles: string
  /**
   * For a name that is taken: `keepsBoth`, `overwrites`, or nothing, when the user decides each time. What changed on
   * both sides the service settles: an upload tells it from which version it comes (`versionOf`).
   */
  conflictPolicy: number | string
  library: { bid: string; dataFrom?: number; yorgId?: string; navigation: string }
}

export interface SyncTools {
  clock: Clock
  watch: WatcherTools['watch']
  transfer?: TransferTools
  isOnline: () => boolean
}

/** Keeps folders of the library like those of this computer, for one tenant. */
export class FolderSync {
  private readonly store: SyncStore
  private readonly uploads: Uploads
  private readonly changes: LocalChanges
  private readonly watchers: FolderWatcherManager
  /** What had failed before is tried once more at the first start with a connection. */
  private hasStarted = false
  /** Folders for which the service has not answered yet. */
  private readonly creating = new Set<string>()
  private readonly isOnline: () => boolean
  private readonly endLook: () => void
  /** Not before the first comparison with the disk. */
  private isLooking = true

  constructor(listener: SyncListener, { clock, watch, transfer, isOnline }: SyncTools) {
    this.endLook = repeat(clock, awayLook, () => void this.findAgain())
    this.isOnline = isOnline
    this.store = new SyncStore(listener)
    this.uploads = new Uploads(this.store, {
      clock,
      tools: transfer,
      isOnline,
      onCloudRootGone: (root, message) => this.changes.loseRoot(root, message),
    })
    this.watchers = new FolderWatcherManager({
      clock,
      watch,
      oldPathOf: (...item) => this.changes.oldPathOf(...item),
    })
    this.changes = new LocalChanges(this.store, this.uploads, root => this.watchers.stopWatching(root))
    this.watchers.setOnEventCallback(this.changes.onEvent)
  }

  roots = () => this.store.roots()
  errorCount = () => this.store.errorCount()
  /** The synchronised folder in which a folder of the library lies. */
  rootOfCloudFolder = (fid: string) => {
    const record = this.roots()
      .flatMap(root => this.store.within(root))
      .find(each => each.fid === fid)
    return record && this.store.rootOf(record)
  }

  load = () => this.store.load()

  /** Once the records are there; a damaged database may have lost some. */
  async begin({ hasGaps = false } = {}) {
    const roots = this.roots().filter(({ fid }) => fid)
    const all = roots.flatMap(root => this.store.within(root))
    // the client ended while they were on their way; earlier ones left out what was empty
    const running = all.filter(
      each =>
        each.state === WAITING ||
        each.state === UPLOADING ||
        (each.state === COMPLETE && !isFolder(each) && !each.size && !each.fid),
    )
    for (const record of running) record.state = SUSPENDING
    await this.store.write(['state'], running)
    this.store.listener.onRoots()
    this.changes.hasGaps = hasGaps
    await this.follow(roots)
    this.changes.hasGaps = false
    this.isLooking = false
    await this.startRoots()
  }

  /** What changes while the records are compared with the disk is heard already. */
  private async follow(roots: readonly FileSyncRecord[]) {
    await this.watchers.startWatching(roots)
    await this.changes.checkOfflineChange(roots)
    const back = roots.filter(root => !root.deleted && !this.watchers.isWatching(root))
    if (!back.length || this.store.isOver) return
    await this.watchers.startWatching(back)
    await this.changes.checkOfflineChange(back)
  }

  /** A disk is plugged in again, a share answers. Without its folder in the cloud a root stays as it is. */
  private async findAgain() {
    const away = this.roots().filter(({ deleted, fid }) => deleted && fid)
    if (!away.length || this.isLooking) return
    this.isLooking = true
    try {
      const found = await scanPaths(away.map(({ path }) => path))
      const back = away.filter((_, at) => found[at]!.names?.length)
      if (!back.length || this.store.isOver) return
      await this.follow(back)
      await this.uploads.start(back)
    } finally {
      this.isLooking = false
    }
  }

  private async startRoots(options: StartOptions = {}) {
    const chosen = this.hasStarted ? options : {}
    this.hasStarted ||= this.isOnline()
    await this.uploads.start(this.roots(), chosen)
  }

  /** Ends when nothing of it is under way any more. */
  async end() {
    this.store.isOver = true
    this.endLook()
    await Promise.all([this.watchers.stopAllWatching(), this.uploads.end()])
    await this.store.writeLeft()
  }

  async setOnline(isOnline: boolean) {
    if (!isOnline) {
      if (this.uploads.hasUnfinished()) await this.uploads.stopAll()
      return
    }
    const away = this.roots().filter(root => !root.deleted && !this.watchers.isWatching(root))
    if (away.length) await this.follow(away)
    await this.startRoots({ from: 'onLine' })
  }

  start = async (items: readonly FileSyncRecord[]) => {
    // a folder that could not be reached before
    const unwatched = items.filter(item => !item.pid && !item.deleted && !this.watchers.isWatching(item))
    if (unwatched.length) await this.follow(unwatched)
    await this.uploads.start(items)
  }
  startAll = () => this.start(this.roots())
  pause = (items: readonly FileSyncRecord[]) => this.uploads.pause(items)
  pauseAll = () => this.uploads.stopAll()

  async startFile(fileId: string) {
    logger.info({ message: '开始任务', extra: { fileId } })
    await this.uploads.start([this.store.get(fileId)].flatMap(record => record ?? []))
  }
  async stopFile(fileId: string) {
    logger.info({ message: '暂停任务', extra: { fileId } })
    const record = this.store.get(fileId)
    if (!record) return
    await this.uploads.pause([record])
  }

  private readonly taken = () => [...this.creating, ...this.roots().map(root => root.path)]

  /** The reason when no further folder can be synchronised. */
  whyFull = () => (this.taken().length < mostRoots ? undefined : lang('最多只能同步10个文件夹'))

  /** Answers with the reason when the folder cannot be synchronised. */
  async create({ path: given, ...choice }: SyncChoice): Promise<string | undefined> {
    const [chosen] = await scanPaths([
      given.length > 1 && given.endsWith(separator) ? given.slice(0, -1) : given,
    ])
    // a link to a folder on another disk, as people make of their documents, is that folder
    const { target: path = chosen!.path } = chosen!
    const name = chosen!.name.replace(/^([a-z]):$/i, '$1')
    const refusal = this.whyFull()
    if (refusal) return refusal
    if (this.taken().some(each => folderHolds(each, path))) return lang('该文件夹已经添加到同步')
    this.creating.add(path)
    const root = await this.bindToCloud(path, name, choice).finally(() => this.creating.delete(path))
    if (!root || typeof root === 'string') return root
    await this.follow([root])
    await this.uploads.start([root])
  }

  private async bindToCloud(
    path: string,
    name: string,
    { watchFiles, conflictPolicy, library }: Omit<SyncChoice, 'path'>,
  ): Promise<FileSyncRecord | string | undefined> {
    const [found] = await scanPaths([path])
    const fileId = crypto.randomUUID()
    const { bid, dataFrom, yorgId, navigation } = library
    const reply = await serviceApi.file.syncUpInit({
      bid,
      fileName: name,
      dataFrom,
      fileId,
      yorgId,
      localFileIdentity: found!.uniqueId,
      localFilePath: path,
    })
    const failure = failureOf(reply)
    if (failure || isError(reply)) return failure?.message
    if (this.store.isOver) return
    const { fid = '', parentPath = '' } = reply
    const root = rootRecord(
      { ...found!, name, kind: 'folder' },
      { conflictPolicy, rootFid: fid, yorgId },
      { fileId, rootId: fileId, fid, bid, parentPath: parentPath.replace(/,$/, ''), navigation, watchFiles },
    )
    this.store.keep(root)
    await this.store.insert([root])
    this.store.listener.onRoots()
    return root
  }

  async edit(
    fileId: string,
    { watchFiles, conflictPolicy }: Pick<SyncChoice, 'watchFiles' | 'conflictPolicy'>,
  ) {
    const root = this.store.get(fileId)
    if (!root) return
    const hasNewTypes = watchFiles !== root.watchFiles
    const hasNewPolicy = String(conflictPolicy) !== String(root.bindInfo.conflictPolicy ?? '')
    if (!hasNewTypes && !hasNewPolicy) return
    await this.uploads.pause([root])
    if (hasNewPolicy) {
      const records = this.store.within(root)
      for (const { bindInfo } of records) bindInfo.conflictPolicy = conflictPolicy
      await this.store.write(['bind'], records)
    }
    if (hasNewTypes) {
      root.watchFiles = watchFiles
      await this.store.write(['watchFiles'], [root])
      await this.watchers.stopWatching(root)
      await this.follow([root])
    }
    await this.uploads.start([root])
    this.store.listener.onRoots()
  }

  /** The folder of the cloud stays as it is. */
  async remove(root: FileSyncRecord) {
    const records = this.store.within(root)
    this.uploads.drop(records)
    await this.watchers.stopWatching(root)
    await this.store.remove(records)
    this.store.listener.onDropped(root)
    this.store.listener.onRoots()
    await serviceApi.file.cancelSyncFile(root)
  }

  /** After a failure. Forced, folders that are missing in the cloud are made again. */
  async retry(fileId: string, isForced: boolean) {
    const record = this.store.get(fileId)
    if (!record) return
    // under way it is no failure any more
    record.state = isFolder(record) ? COMPLETE : SUSPENDING
    await this.store.write(['state'], [record])
    if (isForced && (await this.forgetLost(record))) return this.uploads.start(this.rootsOf(record))
    if (isFolder(record) && record.bindInfo.action === 'rename') await this.uploads.folders.rename(record)
    else if (isFolder(record)) await this.uploads.folders.makeEmpty([record])
    else await this.send(record)
  }

  private rootsOf = (record: FileSyncRecord) => [this.store.rootOf(record) ?? []].flat()

  /** Whether folders above it were deleted in the cloud. What lay in them has gone with them, and is to go up again. */
  private async forgetLost(record: FileSyncRecord): Promise<boolean> {
    const reply = await serviceApi.file.checkFileValidate(record)
    if (isError(reply) || reply.success) return false
    const lost = new Set(reply.deletedBidList?.map(String))
    const folders = this.rootsOf(record)
      .flatMap(root => this.store.within(root))
      .filter(({ fid }) => lost.has(fid))
    const gone = [...new Set(folders.flatMap(folder => this.store.within(folder)))]
    for (const each of gone) {
      each.fid = ''
      for (const key of ['action', 'oldName', 'isBinding'] as const) delete each.bindInfo[key]
      if (!isFolder(each) && each.state === COMPLETE) each.state = SUSPENDING
    }
    await this.store.write(['fid', 'bind', 'state'], gone)
    return gone.length > 0
  }

  private async send(record: FileSyncRecord) {
    record.state = SUSPENDING
    await this.store.write(['state', 'bind', 'fid'], [record])
    this.store.listener.onRoots()
    await this.uploads.start([record])
  }

  /** What becomes of a file whose name is taken in the cloud: a new version there, or a new file. */
  async decide(fileId: string, choice: SyncDecision) {
    const record = this.store.get(fileId)
    if (!record) return
    record.bindInfo.conflictPolicy = choice
    record.bindInfo.uploadNewVersion = choice === decisions.newVersion
    if (choice === decisions.newFile) {
      record.fid = ''
      this.store.reclaim(record)
    }
    await this.send(record)
  }

  /** The item stays out until the folder is next compared with the disk. */
  async cancel(fileId: string) {
    const record = this.store.get(fileId)
    if (!record) return
    const records = this.store.within(record)
    this.uploads.drop(records)
    for (const each of records) each.state = IGNORE
    await this.store.write(['state'], records)
    await this.store.settle(this.store.rootOf(record), Date.now())
  }
}
