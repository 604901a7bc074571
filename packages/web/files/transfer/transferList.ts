import { type Clock, systemClock } from '#common/clock'
import { formatFileSize } from '#common/fileSize'
import { logger } from '#common/logger'
import {
  type FileTransferTask,
  FolderStatus,
  type LiveTransfer,
  SourceType,
  TransferFileType,
  TransferState,
  TransferType,
} from '#common/transfer'
import { type DBManager } from '#im/database'
import { type DownloadQueue } from './downloadQueue'
import { type QueuedTransfer, type TransferReport, readBindInfo } from './transferQueue'
import { type UploadQueue } from './uploadQueue'

const { WAITING, DOWNLOADING, UPLOADING, COMPLETE, EXCEPTION } = TransferState

const isRunning = ({ state }: FileTransferTask) =>
  state === WAITING || state === DOWNLOADING || state === UPLOADING

/** Bytes in a second that are shown before anything was measured. */
const firstSpeed = 216_000

interface TransferListParts {
  downloads: Pick<DownloadQueue, 'launch' | 'partDeleteTask' | 'release'>
  uploads: Pick<UploadQueue, 'launch' | 'partDeleteTask' | 'release'>
  database: () => DBManager['file']
  clock?: Clock
  /** Of what lies in no folder; the library's own files report neither progress nor failures. */
  onFinished: (task: LiveTransfer) => void
  onProgress: (task: LiveTransfer) => void
  onError: (task: LiveTransfer) => void
}

/** The transfers that are not finished, each with its one record, which the local table follows. */
export class TransferList {
  readonly taskMap = new Map<string, LiveTransfer>()
  private readonly clock: Clock

  constructor(private readonly parts: TransferListParts) {
    this.clock = parts.clock ?? systemClock
  }

  get downloadList() {
    return [...this.taskMap.values()].filter(({ transferType }) => transferType === TransferType.DOWNLOAD)
  }

  get uploadList() {
    return [...this.taskMap.values()].filter(({ transferType }) => transferType !== TransferType.DOWNLOAD)
  }

  add(tasks: readonly FileTransferTask[]) {
    for (const task of tasks) {
      this.taskMap.set(task.fileId, { ...task, bindInfo: readBindInfo(task.bind) })
    }
  }

  /** Files that run go on. */
  handlePartStart(tasks: readonly { fileId: string }[]) {
    const started = tasks
      .map(({ fileId }) => this.taskMap.get(fileId))
      .filter(task => task?.fileType === TransferFileType.FILE && !isRunning(task)) as LiveTransfer[]
    if (!started.length) return
    for (const task of started) Object.assign(task, { state: WAITING, transferMessage: '' })
    this.save(started)
    const downloads = started.filter(({ transferType }) => transferType === TransferType.DOWNLOAD)
    const uploads = started.filter(({ transferType }) => transferType !== TransferType.DOWNLOAD)
    const callbacks = {
      progress: this.updateTransferProgress,
      success: this.updateTransferFinished,
      error: this.handleErrorCallback,
    }
    if (downloads.length) {
      this.parts.downloads.launch({ fileList: downloads, start: this.takeNewPlace, ...callbacks })
    }
    if (uploads.length) this.parts.uploads.launch({ fileList: uploads, ...callbacks })
  }

  retryFile(fileId: string) {
    if (this.taskMap.has(fileId)) this.handlePartStart([{ fileId }])
  }

  async handlePartDelete(tasks: readonly { fileId: string }[]) {
    this.parts.downloads.partDeleteTask(tasks)
    this.parts.uploads.partDeleteTask(tasks)
    for (const { fileId } of tasks) this.taskMap.delete(fileId)
    await this.parts.database().batchDeleteFileTransfer(tasks)
  }

  /** Nothing runs any more, and nothing is known. */
  release() {
    this.parts.downloads.release()
    this.parts.uploads.release()
    this.taskMap.clear()
  }

  private save(tasks: readonly LiveTransfer[]) {
    this.parts
      .database()
      .transactionUpdateTransfer(tasks.map(({ id: _id, pid: _pid, ...task }) => task))
      .catch((error: unknown) => logger.error({ message: '批量更新传输状态失败', extra: { error } }))
  }

  /** The service has told another extension. */
  private readonly takeNewPlace = (report: QueuedTransfer) => {
    const task = this.taskMap.get(report.fileId)
    const { path, name, extension } = report
    if (task && task.path !== path) {
      Object.assign(task, { path, name, extension })
      this.parts
        .database()
        .batchUpdateTransfer({ path, name, extension }, [task])
        .catch((error: unknown) => logger.error({ message: '批量更新传输记录失败', extra: { error } }))
    }
    this.updateTransferProgress(report)
  }

  private readonly updateTransferProgress = ({ fileId, state, loadedSize }: TransferReport) => {
    const task = this.taskMap.get(fileId)
    if (!task) return
    task.state = state
    const delta = (loadedSize ?? 0) - (task.transferred ?? 0)
    if (!loadedSize || !delta) return
    const now = this.clock.now()
    const speed = task.lastTime ? (1000 * delta) / Math.max(1, now - task.lastTime) : firstSpeed
    const percent = task.size ? Math.min(1, loadedSize / task.size) : 1
    const transferMessage = `${formatFileSize(speed)}/S`
    Object.assign(task, { lastTime: now, transferred: loadedSize, percent, transferMessage })
    if (!task.pid && task.bindInfo.sourceType !== SourceType.LIBRARY) this.parts.onProgress(task)
  }

  private readonly updateTransferFinished = ({ fileId, bindResult }: QueuedTransfer) => {
    const task = this.taskMap.get(fileId)
    if (!task) return
    const size = Math.max(task.size, task.transferred ?? 0)
    Object.assign(task, {
      bindResult,
      size,
      transferred: size,
      percent: 1,
      state: COMPLETE,
      folderStatus: FolderStatus.COMPLETE,
      finishTime: this.clock.now(),
      transferMessage: '',
      fid: bindResult?.fid ?? task.fid,
    })
    this.taskMap.delete(fileId)
    this.save([task])
    if (!task.pid) this.parts.onFinished(task)
  }

  private readonly handleErrorCallback = ({ fileId, e }: { fileId: string; e: Error }) => {
    const task = this.taskMap.get(fileId)
    if (!task) return
    Object.assign(task, { state: EXCEPTION, transferMessage: e.message, lastTime: undefined })
    this.save([task])
    if (task.bindInfo.sourceType !== SourceType.LIBRARY) this.parts.onError(task)
  }
}
