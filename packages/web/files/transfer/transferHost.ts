import { debounceCall } from '#common/calls'
import { type Clock, systemClock } from '#common/clock'
import { $eventbus } from '#common/eventbus'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { askShell, hearShell } from '#common/shell'
import {
  type AddTransferFilePayload,
  type FileTransferTask,
  type LiveTransfer,
  SourceType,
  TransferState,
  TransferType,
} from '#common/transfer'
import { KWIMCache } from '#im/cache'
import { DBManager } from '#im/database'
import { useCommonStore } from '#web/base'
import { DownloadQueue } from './downloadQueue'
import { TransferList } from './transferList'
import { readBindInfo } from './transferQueue'
import { UploadQueue } from './uploadQueue'

type Callbacks = Pick<AddTransferFilePayload, 'success' | 'error' | 'progress'>

const cleaningDelay = 2000
const isComing = ({ state }: FileTransferTask) =>
  state === TransferState.WAITING || state === TransferState.DOWNLOADING

/** The user's token in a download address is not for the disk. */
function storedForm(task: FileTransferTask): FileTransferTask {
  const bindInfo = readBindInfo(task.bind)
  if (!bindInfo.url) return task
  return { ...task, bind: JSON.stringify({ ...bindInfo, url: KWIMCache.chat.getFilePath(bindInfo.url) }) }
}

/** A file that the file service does not know goes by its path in the message. */
function isOf({ fid, bindInfo: { url } }: LiveTransfer, key: string) {
  if (fid || !url) return fid === key
  const { chat } = KWIMCache
  return chat.getFilePath(url) === chat.getFilePath(chat.getFileUrl(key) ?? '')
}

/** The window of the built-in browser has no transfers of its own. */
function listenToBrowser(clock: Clock) {
  const download = debounceCall(
    (data: unknown) => void pageActions.startLibraryDownload({ data, fromBrowser: true }).catch(() => {}),
    500,
    false,
    clock,
  )
  return hearShell({
    'browser.downloadFile': download,
    'browser.tosee': () => void askShell('win-focus').then(() => $eventbus.$emit('showTransferFileList')),
  })
}

interface HostParts {
  clock?: Clock
  downloads?: DownloadQueue
  uploads?: UploadQueue
}

/** The one door to the transfers of this page: others start, end and repeat them by events. */
export function startTransferHost({
  clock = systemClock,
  downloads = new DownloadQueue(),
  uploads = new UploadQueue(),
}: HostParts = {}): () => void {
  /** What chats want to hear of their files. */
  const imTaskCallbacks = new Map<string, Callbacks>()

  const list = new TransferList({
    downloads,
    uploads,
    clock,
    database: () => DBManager.file,
    onProgress: task => imTaskCallbacks.get(task.fileId)?.progress?.(task),
    onFinished(task) {
      const { sourceType } = task.bindInfo
      if (sourceType === SourceType.IM) {
        imTaskCallbacks.get(task.fileId)?.success?.(task)
        imTaskCallbacks.delete(task.fileId)
      }
      if (sourceType === SourceType.IM || sourceType === SourceType.LIBRARY) {
        $eventbus.$emit('libraryRootFileFinished', task)
      }
    },
    onError(task) {
      if (task.bindInfo.sourceType !== SourceType.IM) return
      imTaskCallbacks.get(task.fileId)?.error?.(task)
      // an upload can be started again from its message
      if (task.transferType === TransferType.DOWNLOAD) imTaskCallbacks.delete(task.fileId)
    },
  })

  async function addTransferFile({
    allFiles,
    transferType,
    sourceType,
    ...callbacks
  }: AddTransferFilePayload) {
    const taken = new Set(list.downloadList.filter(isComing).map(({ path }) => path))
    const isNew = ({ path }: FileTransferTask) => transferType !== TransferType.DOWNLOAD || !taken.has(path)
    const added = allFiles.filter(isNew)
    const [first] = added
    if (!first) {
      const path = allFiles[0]?.path
      logger.info({ message: '目标路径已在下载队列中,忽略重复的下载任务', extra: { path } })
      return
    }
    if (sourceType === SourceType.IM) imTaskCallbacks.set(first.fileId, callbacks)
    list.add(added)
    try {
      await DBManager.file.insertFileTransfer(added.map(storedForm))
    } catch (error) {
      // the file itself can go all the same
      logger.error({ message: '保存传输记录失败', extra: { error } })
    }
    list.handlePartStart(added)
  }

  async function findTask(fid: string, state?: string): Promise<{ fileId: string } | undefined> {
    // an earlier attempt may have failed
    if (state === TransferState.DOWNLOADING) return list.downloadList.findLast(task => isOf(task, fid))
    if (state === TransferState.UPLOADING) return list.uploadList.find(({ fileId }) => fileId === fid)
    if (state === TransferState.COMPLETE) return DBManager.file.getFinishedTransferByFid(fid)
  }

  async function removeTransferFile({ fid, state }: { fid: string; state?: string }) {
    try {
      const task = await findTask(fid, state)
      if (!task) return
      await list.handlePartDelete([task])
      imTaskCallbacks.delete(task.fileId)
    } catch (error) {
      logger.error({ message: '批量删除传输记录失败', extra: { fid, error } })
    }
  }

  /** What the client's last end has cut off: files of the library can go on, others are gone. */
  async function updateSqliteData() {
    const { file } = DBManager
    try {
      if (!(await file.hasRootTransfers())) {
        await file.clearFileTransfer()
      } else {
        const rows = (await file.getInterruptedTransfers()).filter(({ fileId }) => !list.taskMap.has(fileId))
        const isOfLibrary = ({ bind }: { bind?: string | null }) =>
          readBindInfo(bind ?? '').sourceType === SourceType.LIBRARY
        await file.batchUpdateTransfer({ state: TransferState.SUSPENDING }, rows.filter(isOfLibrary))
        await file.batchDeleteFileTransfer(rows.filter(row => !isOfLibrary(row)))
      }
      logger.info({ message: '清理垃圾文件' })
    } catch (error) {
      logger.error({ message: '启动清理传输残留数据失败', extra: { error } })
    }
  }

  let cancelCleaning = () => {}
  const handleWasteData = () => {
    cancelCleaning()
    cancelCleaning = clock.after(cleaningDelay, () => void updateSqliteData())
  }

  const endings = [
    $eventbus.hear({
      addTransferFile: request => void addTransferFile(request),
      removeTransferFile: file => void removeTransferFile(file),
      retryTransferFile: fileId => list.retryFile(fileId),
      handleWasteData,
    }),
    listenToBrowser(clock),
  ]
  return () => {
    for (const end of endings) end()
    cancelCleaning()
    list.release()
    const { clear_transfer_task: clear } = useCommonStore()
    for (const state of [TransferState.DOWNLOADING, TransferState.UPLOADING]) clear(state)
  }
}
