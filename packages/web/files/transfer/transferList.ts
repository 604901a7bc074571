import { partPath } from '#constant/fileNames'
import { throttleCall } from '#common/calls'
import { type Clock, systemClock } from '#common/clock'
import { formatFileSize } from '#common/fileSize'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { askShell } from '#common/shell'
import {
  type FileTransferTask,
  FolderStatus,
  type LiveTransfer,
  TransferState,
  TransferType,
} from '#common/transfer'
import { serviceApi } from '#http'
import type { DBManager } from '#im/database'
import { Toast, recordChanged } from '#web/base'
import type { DownloadQueue } from './downloadQueue'
import { partKey } from './fileDownloader'
import { FinishedPages, fromRow, liveTransfer, updateSqliteData } from './storedTransfers'
import type { QueuedTransfer, TransferReport } from './transferQueue'
import { TransferTree, canPause, isDownload, isFolder, isOfLibrary, isRunning } from './transferTree'
import type { UploadQueue } from './uploadQueue'

const { WAITING, UPLOADING, COMPLETE, EXCEPTION, SUSPENDING } = TransferState
const { PART_COMPLETE, INIT } = FolderStatus

/** Bytes in a second that are shown before anything was measured. */
const firstSpeed = 216_000
/** So often a running file of the library tells the table how far it is: a client that is killed loses little. */
const savePause = 5000
const folderPause = 1000
const listPause = 200

interface TransferListParts {
  downloads: Pick<DownloadQueue, 'launch' | 'partStopTask' | 'partDeleteTask' | 'release'>
  uploads: Pick<UploadQueue, 'launch' | 'partStopTask' | 'partDeleteTask' | 'release'>
  database: () => DBManager['file']
  clock?: Clock
  /** Of what lies in no folder. */
  onFinished: (task: LiveTransfer) => void
  /** Of what lies in no folder; the library's own files report neither progress nor failures. */
  onProgress: (task: LiveTransfer) => void
  onError: (task: LiveTransfer) => void
  /** The user took them out of the list before they were finished. */
  onDelete: (tasks: readonly LiveTransfer[]) => void
  /** Whether anything is still to be moved. */
  onTransferring?: (isTransferring: boolean) => void
}

/** Every upload and download of the session, each with its one record, which the local table follows. */
export class TransferList {
  readonly tree = new TransferTree()
  /** The list that was last asked for: the screen shows it. */
  activeMenu: number = TransferType.UPLOAD
  private readonly clock: Clock
  private readonly pages: FinishedPages
  private readonly readFolders = new Set<string>()
  /** From earlier sessions, and not started in this one. */
  private readonly leftOver = new Set<string>()
  private readonly savedAt = new WeakMap<LiveTransfer, number>()
  private loading: Promise<void> | undefined
  private isTransferring = false
  private isReleased = false
  /** Direction → bytes of what has finished while other transfers were still there. */
  private readonly moved = new Map<number, number>()

  constructor(private readonly parts: TransferListParts) {
    this.clock = parts.clock ?? systemClock
    this.pages = new FinishedPages(parts.database)
    this.tellScreen = throttleCall(this.onTransferListUpdate, listPause, this.clock)
  }

  private readonly tellScreen: () => void

  /** Something has come or gone. */
  private listChanged() {
    const { uploadList, downloadList } = this.tree
    if (!uploadList.size) this.moved.delete(TransferType.UPLOAD)
    if (!downloadList.size) this.moved.delete(TransferType.DOWNLOAD)
    this.tellScreen()
  }

  private readonly onTransferListUpdate = () => {
    recordChanged(this)
    const { uploadList, downloadList } = this.tree
    const isTransferring = uploadList.size + downloadList.size > 0
    if (isTransferring === this.isTransferring) return
    this.isTransferring = isTransferring
    this.parts.onTransferring?.(isTransferring)
  }

  changeMenu(menu: number) {
    this.activeMenu = menu
    recordChanged(this)
  }

  /** Reads what earlier sessions have left, once. A failure is for the caller; the next one tries again. */
  selectFileList(): Promise<void> {
    this.loading ??= this.load().catch((error: unknown) => {
      this.loading = undefined
      throw error
    })
    return this.loading
  }

  private async load() {
    const file = this.parts.database()
    await this.cleanUp()
    await file
      .trimFinishedTransfers()
      .catch((error: unknown) => logger.error({ message: '裁剪已完成传输记录失败', extra: { error } }))
    const [active, finished] = await Promise.all([file.getActiveTransfers(), this.pages.first()])
    for (const { fileId } of active) if (!this.tree.taskMap.has(fileId)) this.leftOver.add(fileId)
    this.take([...active, ...finished].map(fromRow))
    this.dropOrphans()
    this.repairFolderStatus()
  }

  cleanUp = () => updateSqliteData(this.parts.database(), this.tree.taskMap)

  /** What is known already keeps its record: it is newer than the row. */
  private take(tasks: readonly LiveTransfer[]) {
    // rows that were read for somebody who has signed out
    if (this.isReleased) return
    for (const task of tasks) if (!this.tree.taskMap.has(task.fileId)) this.tree.place(task)
    this.listChanged()
  }

  private dropOrphans() {
    const { taskMap, uploadList, downloadList } = this.tree
    const orphans = [...uploadList, ...downloadList].filter(({ pid }) => pid && !taskMap.has(pid))
    if (orphans.length) void this.drop(this.tree.openBelow(orphans))
  }

  private repairFolderStatus() {
    const wrong = [...this.tree.finishList].filter(
      task => task.folderStatus === FolderStatus.COMPLETE && this.tree.hasOpen(task),
    )
    for (const folder of wrong) {
      const { name, fileId } = folder
      logger.warn({ message: '修复文件夹状态不一致', extra: { name, fileId } })
      folder.folderStatus = PART_COMPLETE
      folder.state = this.tree.getChildStatus(folder) ?? folder.state
      this.tree.place(folder)
    }
    this.save(wrong)
  }

  get finishedRootCount() {
    return this.tree.level(TransferType.FINISHED).length + this.pages.unread
  }

  /** Of what the list has moved since it was last empty. All of it is only reached without anything left. */
  totalPercent(direction: number) {
    const roots = this.tree.level(direction)
    const sum = (of: (task: LiveTransfer) => number | undefined) =>
      roots.reduce((total, task) => total + (of(task) ?? 0), this.moved.get(direction) ?? 0)
    return Math.min(0.99, sum(task => task.transferred) / (sum(task => task.size) || 1))
  }

  get hasMoreFinished() {
    return this.pages.hasMore
  }

  /** False when they could not be read. */
  async loadMoreFinished(): Promise<boolean> {
    try {
      this.take((await this.pages.next()).map(fromRow))
      return true
    } catch (error) {
      logger.error({ message: '加载已完成传输记录失败', extra: { error } })
      return false
    }
  }

  /** The finished files of a folder are read when it is first opened. */
  async readFolder(fileId: string) {
    if (this.readFolders.has(fileId)) return
    try {
      this.take((await this.parts.database().getTransfersByPid(fileId)).map(fromRow))
      this.readFolders.add(fileId)
    } catch (error) {
      logger.error({ message: '加载已完成目录子级失败', extra: { error } })
    }
  }

  /** Files and folders of the top by a part of their names, finished or not. */
  async search(keyword: string) {
    const rows = await this.parts.database().selectFileByKeyword(keyword)
    const found = rows.map(row => this.tree.taskMap.get(row.fileId) ?? fromRow(row))
    this.take(found)
    return found
  }

  /** What has ended may come anew: a message sends its file again under its own id. */
  add(tasks: readonly FileTransferTask[]) {
    for (const ended of this.known(tasks)) if (this.tree.finishList.has(ended)) this.tree.forget(ended)
    this.take(tasks.map(liveTransfer))
  }

  /** With all below them. What runs goes on. */
  handlePartStart(given: readonly { fileId: string }[]) {
    this.start(this.tree.openBelow(this.known(given)))
  }

  handleStartAll(direction: number) {
    logger.info({ message: '任务全部开始', extra: { direction } })
    this.start([...this.tree.listOf(direction)])
  }

  /** The connection is back. What an earlier session has left still waits for the user. */
  handleReturn(direction: number) {
    const tasks = [...this.tree.listOf(direction)]
    this.start(tasks.filter(({ fileId, state }) => state !== EXCEPTION && !this.leftOver.has(fileId)))
  }

  retryFile(fileId: string) {
    this.handlePartStart([{ fileId }])
  }

  private known = (given: readonly { fileId: string }[]) =>
    given.flatMap(({ fileId }) => this.tree.taskMap.get(fileId) ?? [])

  private start(tasks: readonly LiveTransfer[]) {
    const started = tasks.filter(task => !isRunning(task))
    if (!started.length) return
    for (const { fileId } of started) this.leftOver.delete(fileId)
    for (const task of started)
      this.change(task, { state: WAITING, transferMessage: '', lastTime: undefined })
    this.update({ state: WAITING, transferMessage: '' }, [...started, ...this.followUp(started)])
    const callbacks = {
      progress: this.updateTransferProgress,
      success: this.updateTransferFinished,
      error: this.handleErrorCallback,
    }
    const files = started.filter(task => !isFolder(task))
    const downloads = files.filter(isDownload)
    for (const task of downloads) {
      if (task.transferred || task.bindInfo.hasOwnPart) continue
      // stored with its first bytes
      task.bindInfo.hasOwnPart = true
      task.bind = JSON.stringify(task.bindInfo)
    }
    const uploads = files.filter(task => !isDownload(task))
    if (downloads.length) {
      this.parts.downloads.launch({ fileList: downloads, start: this.updateDownloadStarted, ...callbacks })
    }
    if (uploads.length)
      this.parts.uploads.launch({ fileList: uploads, binding: this.noteBinding, ...callbacks })
    const folders = started.filter(task => this.tree.isEmptyFolder(task))
    void this.makeLocalFolders(folders.filter(isDownload))
    this.makeLibraryFolders(folders.filter(task => !isDownload(task)))
  }

  private async makeLocalFolders(folders: readonly LiveTransfer[]) {
    if (!folders.length) return
    const made = await Promise.allSettled(
      folders.map(({ path }) => askShell('fs-mkdir', path, { recursive: true, mode: 0o777 })),
    )
    const hasFailed = (_: unknown, index: number) => made[index]!.status === 'rejected'
    const reason = lang('创建文件夹失败，请检查设置里的文件下载位置是否正确')
    this.fail(folders.filter(hasFailed).map(folder => ({ fileId: folder.fileId, reason })))
    this.finish(folders.filter((folder, index) => !hasFailed(folder, index)))
  }

  /** After the files: most folders of an upload come into being with what lies in them. */
  private makeLibraryFolders(changed: readonly LiveTransfer[]) {
    for (const root of new Set(changed.map(this.tree.rootOf))) {
      if (isDownload(root) || this.tree.hasRunningFile(root)) continue
      const isWaiting = (task: LiveTransfer) => task.state === WAITING && this.tree.isEmptyFolder(task)
      const folders = this.tree.openBelow([root]).filter(isWaiting)
      if (folders.length) void this.makeInLibrary(folders)
    }
  }

  private async makeInLibrary(folders: LiveTransfer[]) {
    for (const folder of folders) this.change(folder, { state: UPLOADING })
    const failures = await serviceApi.file.setQueueEmptyFiles(folders)
    const failed = new Set(failures.map(({ record }) => record))
    this.fail(failures.map(({ record: { fileId }, message: reason }) => ({ fileId, reason })))
    this.finish(folders.filter(folder => !failed.has(folder)))
  }

  handlePartStop(given: readonly { fileId: string }[]) {
    this.stop(this.tree.openBelow(this.known(given)))
  }

  /** By the user, or because the connection is lost: then `handleReturn` goes on. */
  handleStopAll(direction: number) {
    this.stop([...this.tree.listOf(direction)])
  }

  private stop(tasks: readonly LiveTransfer[]) {
    const stopped = tasks.filter(
      task => canPause(task) && isRunning(task) && (!isFolder(task) || this.tree.isEmptyFolder(task)),
    )
    if (!stopped.length) return
    this.parts.downloads.partStopTask(stopped.filter(isDownload))
    this.parts.uploads.partStopTask(stopped.filter(task => !isDownload(task)))
    const change = { state: SUSPENDING, transferMessage: '', lastTime: undefined }
    for (const task of stopped) this.change(task, change)
    this.save([...stopped, ...this.followUp(stopped)])
  }

  /** The button of a row. */
  changeStatus(task: LiveTransfer) {
    if (isRunning(task)) this.handlePartStop([task])
    else this.handlePartStart([task])
  }

  /** Ends what is not finished of these, and forgets it. What has come of their folders stays finished. */
  async handlePartDelete(
    given: readonly { fileId: string }[],
    { notifyOthers = true, drop = this.drop }: { notifyOthers?: boolean; drop?: TransferList['drop'] } = {},
  ) {
    const tasks = this.known(given)
    const open = this.tree.openBelow(tasks)
    this.parts.downloads.partDeleteTask(open)
    this.parts.uploads.partDeleteTask(open)
    this.dropParts(open)
    for (const task of open) {
      if (isFolder(task)) continue
      for (const folder of this.tree.above(task)) grow(folder, -task.size, -(task.transferred ?? 0))
    }
    const above = new Set(tasks.flatMap(task => [...this.tree.above(task)]))
    const gone: LiveTransfer[] = []
    const left: LiveTransfer[] = []
    // what lies in a folder before the folder
    for (const task of [...open.toReversed(), ...above]) {
      if (this.tree.hasOpen(task)) {
        this.change(task, { state: this.tree.getChildStatus(task) ?? task.state })
        left.push(task)
      } else if (task.folderStatus === PART_COMPLETE) {
        this.complete(task)
        left.push(task)
      } else {
        this.tree.forget(task)
        gone.push(task)
      }
    }
    this.listChanged()
    this.save(left)
    if (notifyOthers) this.parts.onDelete(tasks)
    const ended = left.filter(task => above.has(task) && !task.pid && task.state === COMPLETE)
    for (const root of ended) this.parts.onFinished(root)
    this.makeLibraryFolders(left)
    await drop(gone)
  }

  /** What downloads that will not go on have left beside their places. */
  private dropParts(tasks: readonly LiveTransfer[]) {
    const parts = tasks
      .filter(task => isDownload(task) && !isFolder(task) && task.transferred)
      .map(task => partPath(task.path, partKey(task)))
    if (parts.length) askShell('fs-rm', parts).catch(() => {})
  }

  private readonly drop = async (gone: readonly LiveTransfer[]) => {
    for (const task of gone) this.tree.forget(task)
    try {
      await this.parts.database().batchDeleteFileTransfer(gone)
    } catch (error) {
      logger.error({ message: '批量删除传输记录失败', extra: { error } })
      Toast(lang('删除失败，请重试'))
    }
  }

  /** Takes finished transfers out of the list. What is still to come of a folder goes on. */
  async deleteFinished(given: readonly { fileId: string }[]) {
    const tasks = this.known(given)
    try {
      await this.parts.database().deleteTransferTrees(given.map(({ fileId }) => fileId))
    } catch (error) {
      logger.error({ message: '删除已完成传输记录失败', extra: { error } })
      Toast(lang('删除失败，请重试'))
      return
    }
    const parts: LiveTransfer[] = []
    for (const task of this.tree.allBelow(tasks)) {
      if (task.folderStatus === PART_COMPLETE) {
        this.change(task, { folderStatus: INIT })
        parts.push(task)
      } else if (this.tree.finishList.has(task)) this.tree.forget(task)
    }
    this.save(parts)
    this.listChanged()
  }

  /** Empties a list. */
  async handleDeleteAll(menu: number) {
    const file = this.parts.database()
    try {
      if (menu !== TransferType.FINISHED) {
        return await this.handlePartDelete(this.tree.level(menu), {
          drop: async () => void (await file.clearActiveTransfers(menu)),
        })
      }
      await file.clearFinishedTransfers()
      this.pages.end()
      for (const task of this.tree.finishList) {
        if (task.folderStatus !== PART_COMPLETE) this.tree.forget(task)
      }
      this.listChanged()
    } catch (error) {
      logger.error({ message: '清空传输记录失败', extra: { error } })
      Toast(lang('删除失败，请重试'))
      this.loading = undefined
      await this.selectFileList()
    }
  }

  /** Nothing runs any more, and nothing is known. */
  release() {
    this.isReleased = true
    this.parts.downloads.release()
    this.parts.uploads.release()
    this.tree.clear()
  }

  private change(task: LiveTransfer, change: Partial<LiveTransfer>) {
    Object.assign(task, change)
    this.tree.place(task)
    recordChanged(task)
  }

  /** The folders above these, as far as they now show something else. */
  private followUp(tasks: readonly LiveTransfer[]) {
    const changed = new Set<LiveTransfer>()
    for (const task of tasks) {
      for (const folder of this.tree.above(task)) {
        const state = this.tree.getChildStatus(folder)
        if (!state || state === folder.state) break
        this.change(folder, { state, transferMessage: '' })
        changed.add(folder)
      }
    }
    return changed
  }

  private save(tasks: readonly LiveTransfer[]) {
    if (!tasks.length) return
    this.parts
      .database()
      .transactionUpdateTransfer(tasks.map(({ id: _id, pid: _pid, ...task }) => task))
      .catch((error: unknown) => logger.error({ message: '批量更新传输状态失败', extra: { error } }))
  }

  private update(change: Partial<FileTransferTask>, tasks: readonly LiveTransfer[]) {
    return this.parts
      .database()
      .batchUpdateTransfer(change, tasks)
      .catch((error: unknown) => logger.error({ message: '批量更新传输记录失败', extra: { error } }))
  }

  /** The service has told another extension, or something else had the place when the file was there. */
  private takeNewPlace(task: LiveTransfer, { path, name, extension }: QueuedTransfer) {
    if (task.path === path) return
    Object.assign(task, { path, name, extension })
    this.update({ path, name, extension }, [task])
  }

  private readonly updateDownloadStarted = (report: QueuedTransfer) => {
    const task = this.tree.taskMap.get(report.fileId)
    if (task) this.takeNewPlace(task, report)
    this.updateTransferProgress(report)
  }

  private readonly updateTransferProgress = ({ fileId, state, loadedSize, bindInfo }: TransferReport) => {
    const task = this.tree.taskMap.get(fileId)
    if (!task) return
    this.notePartVersion(task, bindInfo.partVersion)
    if (task.state !== state) {
      this.change(task, { state })
      this.followUp([task])
    }
    const delta = (loadedSize ?? 0) - (task.transferred ?? 0)
    if (!loadedSize || !delta) return
    this.measure(task, loadedSize)
    for (const folder of this.tree.above(task)) {
      grow(folder, 0, delta)
      if (this.clock.now() - (folder.lastTime ?? 0) > folderPause)
        this.measure(folder, folder.loadedSize ?? 0)
    }
    this.listChanged()
    if (isOfLibrary(task)) this.saveNowAndThen(task)
    else if (!task.pid) this.parts.onProgress(task)
  }

  /** The client may end, or the answer be lost, when the library has the file already. */
  private readonly noteBinding = async ({ fileId, size, namesakes }: QueuedTransfer) => {
    const task = this.tree.taskMap.get(fileId)
    if (!task || !isOfLibrary(task)) return
    Object.assign(task.bindInfo, { askedSize: size, namesakes })
    task.bind = JSON.stringify(task.bindInfo)
    await this.update({ bind: task.bind }, [task])
  }

  /** A later start, also one after a restart, goes on with the same version alone. */
  private notePartVersion(task: LiveTransfer, partVersion: string | undefined) {
    if (!partVersion || partVersion === task.bindInfo.partVersion || !isOfLibrary(task)) return
    task.bindInfo.partVersion = partVersion
    task.bind = JSON.stringify(task.bindInfo)
    this.update({ bind: task.bind }, [task])
  }

  private measure(task: LiveTransfer, transferred: number) {
    const now = this.clock.now()
    const delta = Math.max(0, transferred - (task.transferred ?? 0))
    const speed = task.lastTime ? (1000 * delta) / Math.max(1, now - task.lastTime) : firstSpeed
    const percent = task.size ? Math.min(1, transferred / task.size) : 1
    const transferMessage = `${formatFileSize(speed)}/S`
    Object.assign(task, { lastTime: now, transferred, percent, transferMessage })
    recordChanged(task)
  }

  private saveNowAndThen(task: LiveTransfer) {
    const now = this.clock.now()
    if (Math.abs(now - (this.savedAt.get(task) ?? 0)) < savePause) return
    this.savedAt.set(task, now)
    this.save([task])
  }

  private readonly updateTransferFinished = (report: QueuedTransfer) => {
    const { fileId, bindResult } = report
    const task = this.tree.taskMap.get(fileId)
    if (!task) return
    if (isDownload(task)) this.takeNewPlace(task, report)
    const transferred = task.transferred ?? 0
    const size = Math.max(task.size, transferred)
    for (const folder of this.tree.above(task)) grow(folder, size - task.size, size - transferred)
    Object.assign(task, { bindResult, size, fid: bindResult?.fid ?? task.fid })
    this.finish([task])
  }

  /** A folder is done when all in it is; until then it is listed as finished, too. */
  private finish(tasks: readonly LiveTransfer[]) {
    // deleted while the service was asked
    const finished = tasks.filter(({ fileId }) => this.tree.taskMap.has(fileId))
    if (!finished.length) return
    const changed = new Set(finished)
    for (const task of finished) {
      this.complete(task)
      for (const folder of this.tree.above(task)) {
        changed.add(folder)
        if (!this.tree.hasOpen(folder)) {
          this.complete(folder)
          continue
        }
        const transferred = folder.loadedSize ?? folder.transferred ?? 0
        const state = this.tree.getChildStatus(folder) ?? folder.state
        this.change(folder, {
          folderStatus: PART_COMPLETE,
          finishTime: this.clock.now(),
          state,
          ...(state !== folder.state && { transferMessage: '' }),
          transferred,
          percent: folder.size ? Math.min(1, transferred / folder.size) : 1,
        })
      }
    }
    this.save([...changed])
    const roots = [...changed].filter(({ pid, state }) => !pid && state === COMPLETE)
    for (const { transferType, size } of roots)
      this.moved.set(transferType, (this.moved.get(transferType) ?? 0) + size)
    this.listChanged()
    for (const root of roots) this.parts.onFinished(root)
    this.makeLibraryFolders(finished)
  }

  private complete(task: LiveTransfer) {
    this.change(task, {
      transferred: task.size,
      percent: 1,
      state: COMPLETE,
      folderStatus: FolderStatus.COMPLETE,
      finishTime: this.clock.now(),
      transferMessage: '',
    })
  }

  private readonly handleErrorCallback = ({ fileId, e }: { fileId: string; e: Error }) =>
    this.fail([{ fileId, reason: e.message }])

  private fail(failures: readonly { fileId: string; reason: string }[]) {
    for (const { fileId, reason } of failures) {
      const task = this.tree.taskMap.get(fileId)
      if (!task) continue
      this.change(task, { state: EXCEPTION, transferMessage: reason, lastTime: undefined })
      this.save([task, ...this.followUp([task])])
      if (!isOfLibrary(task)) this.parts.onError(task)
    }
    // it may have been the last file for which they waited
    this.makeLibraryFolders(this.known(failures))
  }
}

function grow(folder: LiveTransfer, size: number, loaded: number) {
  folder.size = Math.max(0, folder.size + size)
  folder.loadedSize = Math.max(0, (folder.loadedSize ?? folder.transferred ?? 0) + loaded)
}
