import { watch } from 'vue'
import { BrowserType } from '#constant/browserKinds'
import type { PageMessages } from '#constant/channels'
import { debounceCall } from '#common/calls'
import { type Clock, systemClock } from '#common/clock'
import { $eventbus } from '#common/eventbus'
import { logger } from '#common/logger'
import { askShell, bridge } from '#common/shell'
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
import { useCommonStore, useMainStore } from '#web/base'
import { DownloadQueue } from './downloadQueue'
import { readBindInfo } from './storedTransfers'
import { TransferList } from './transferList'
import { isDownload } from './transferTree'
import { UploadQueue } from './uploadQueue'

type Callbacks = Pick<AddTransferFilePayload, 'success' | 'error' | 'progress'>

const cleaningDelay = 2000
const browserDelay = 1000

/** The user's token in a download address is not for the disk. */
function storedForm(task: FileTransferTask): FileTransferTask {
  const bindInfo = readBindInfo(task.bind)
  if (!bindInfo.url) return task
  return { ...task, bind: JSON.stringify({ ...bindInfo, url: KWIMCache.chat.getFilePath(bindInfo.url) }) }
}

/** What a chat calls the file of one of its downloads. */
const chatFileOf = ({ fid, bindInfo: { url } }: LiveTransfer) =>
  fid || (url && KWIMCache.chat.getFilePath(url))

/** A file that the file service does not know goes by its path in the message. */
function isOf({ fid, bindInfo: { url } }: LiveTransfer, key: string) {
  if (fid || !url) return fid === key
  const { chat } = KWIMCache
  return chat.getFilePath(url) === chat.getFilePath(chat.getFileUrl(key) ?? '')
}

/** To the built-in browser, if it is open. */
async function tellBrowser(message: PageMessages['browser.receiveMainMessage'][0]) {
  const page = await askShell('browser.getWidgetWebContentsId', BrowserType.TabBrowserWindow)
  if (page) bridge()?.sendTo(page, 'browser.receiveMainMessage', message)
}

/** A chat upload that is taken back leaves no message behind. */
function dropFromChats(tasks: readonly LiveTransfer[]) {
  const store = useCommonStore()
  for (const task of tasks) {
    const { fileId, bindInfo } = task
    if (bindInfo.sourceType !== SourceType.IM) continue
    if (isDownload(task)) {
      const id = chatFileOf(task)
      if (id) store.update_file_transfer({ id })
    } else {
      KWIMCache.getMessageManager().removeCache(fileId)
      store.update_file_transfer({ id: fileId })
    }
  }
}

/** Shows the list. `closed` is called when the user has closed it again. */
export type ShowTransfers = (list: TransferList, closed: () => void) => unknown

export interface HostParts {
  clock?: Clock
  downloads?: DownloadQueue
  uploads?: UploadQueue
  show?: ShowTransfers
  /** Loads what that needs, before somebody waits for it. */
  prepare?: () => void
}

/** The list of the running session, for those who look for places that it will need. */
let current: TransferList | undefined
export const currentTransfers = () => current

/** The one door to the transfers of this page: others start, end and repeat them by events. */
export function startTransferHost({
  clock = systemClock,
  downloads = new DownloadQueue(),
  uploads = new UploadQueue(),
  show = () => {},
  prepare = () => {},
}: HostParts = {}): () => void {
  /** What chats want to hear of their files. */
  const imTaskCallbacks = new Map<string, Callbacks>()

  const tellBrowserLater = debounceCall(
    (hasTransferTask: boolean) =>
      void tellBrowser({ type: 'UPDATE_TRANSFER', hasTransferTask }).catch(() => {}),
    browserDelay,
    false,
    clock,
  )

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
      if (isDownload(task)) imTaskCallbacks.delete(task.fileId)
    },
    onDelete(tasks) {
      dropFromChats(tasks)
      for (const { fileId } of tasks) imTaskCallbacks.delete(fileId)
    },
    onTransferring(isTransferring) {
      useMainStore().update_transfer_count(isTransferring ? 1 : 0)
      tellBrowserLater(isTransferring)
    },
  })
  current = list
  const { tree } = list

  async function addTransferFile({
    allFiles,
    rootFiles,
    transferType,
    sourceType,
    ...callbacks
  }: AddTransferFilePayload) {
    const taken = tree.awaitedPaths()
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
    dropFailedBefore(first)
    try {
      await DBManager.file.insertFileTransfer(added.map(storedForm))
    } catch (error) {
      // the file itself can go all the same
      logger.error({ message: '保存传输记录失败', extra: { error } })
    }
    list.changeMenu(transferType)
    list.handlePartStart(rootFiles)
  }

  /** A chat tries a download again with a new one, which takes the place of the one that has failed. */
  function dropFailedBefore({ fileId }: FileTransferTask) {
    const next = tree.taskMap.get(fileId)
    if (!next || !isDownload(next) || next.bindInfo.sourceType !== SourceType.IM) return
    const failed = [...tree.downloadList].filter(
      task =>
        task.state === TransferState.EXCEPTION &&
        task.bindInfo.sourceType === SourceType.IM &&
        chatFileOf(task) === chatFileOf(next),
    )
    // the chat shows the new one by now
    if (failed.length) void list.handlePartDelete(failed, { notifyOthers: false })
  }

  async function removeTransferFile({ fid, state }: { fid: string; state?: string }) {
    // an earlier attempt may have failed
    if (state === TransferState.DOWNLOADING) {
      return take([...tree.downloadList].findLast(task => isOf(task, fid)))
    }
    if (state === TransferState.UPLOADING) {
      return take([...tree.uploadList].find(({ fileId }) => fileId === fid))
    }
    if (state !== TransferState.COMPLETE) return
    const task = await DBManager.file.getFinishedTransferByFid(fid)
    if (task) await list.deleteFinished([task])
  }

  /** Whoever asks for it has told the chats himself. */
  async function take(task: LiveTransfer | undefined) {
    if (!task) return
    imTaskCallbacks.delete(task.fileId)
    await list.handlePartDelete([task], { notifyOthers: false })
  }

  const logUnread = (error: unknown) => logger.error({ message: '数据初始化失败', extra: { error } })

  async function showTransferFileList({ callFromBrowser }: { callFromBrowser?: boolean } = {}) {
    try {
      await list.selectFileList()
    } catch (error) {
      return logUnread(error)
    }
    const menus = [TransferType.UPLOAD, TransferType.DOWNLOAD]
    list.changeMenu(menus.find(menu => tree.listOf(menu).size) ?? TransferType.FINISHED)
    show(list, () => {
      if (callFromBrowser) void tellBrowser({ type: 'WIN_FOCUS' }).catch(() => {})
    })
  }

  let cancelCleaning = () => {}
  const handleWasteData = () => {
    cancelCleaning()
    cancelCleaning = clock.after(cleaningDelay, async () => {
      await list.cleanUp()
      // whoever opens the list does not wait for thousands of rows, and is told before that some are left
      await list.selectFileList().catch(logUnread)
      prepare()
    })
  }

  const directions = [TransferType.DOWNLOAD, TransferType.UPLOAD]
  const store = useCommonStore()
  const endings = [
    $eventbus.hear({
      addTransferFile: request => void addTransferFile(request),
      removeTransferFile: file =>
        void removeTransferFile(file).catch((error: unknown) =>
          logger.error({ message: '批量删除传输记录失败', extra: { fid: file.fid, error } }),
        ),
      retryTransferFile: fileId => list.retryFile(fileId),
      showTransferFileList: source => void showTransferFileList(source),
      handleWasteData,
    }),
    watch(
      () => store.onLine,
      isOnLine => {
        for (const direction of directions) {
          if (isOnLine) list.handleReturn(direction)
          else list.handleStopAll(direction)
        }
      },
    ),
  ]
  return () => {
    for (const end of endings) end()
    cancelCleaning()
    list.release()
    if (current === list) current = undefined
    const { clear_transfer_task: clear } = store
    for (const state of [TransferState.DOWNLOADING, TransferState.UPLOADING]) clear(state)
  }
}
