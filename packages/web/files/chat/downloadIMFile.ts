/*
 * Downloads a chat file through the shared list of transfers and answers with its name and place
 * on the disk. The entry point turns away files that are held back or already running, then a name
 * and a path are settled, and the file goes to the list by an event whose callbacks settle one
 * promise. The store entry under the file's id ties the steps together: it marks the download as
 * running, and its disappearance ends the wait. The destination's path stays taken until the
 * transfer has ended.
 */
import { watch } from 'vue'
import { $eventbus } from '#common/eventbus'
import { type Fields, textOf } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import type { FileScope } from '#common/actions/files'
import {
  type FileTransferTask,
  type LiveTransfer,
  SourceType,
  TransferFileType,
  TransferState,
  TransferType,
} from '#common/transfer'
import { KWIMCache } from '#im/cache'
import { Toast, useCommonStore } from '#web/base'
import { shortNameOf } from '#web/shared/local-files/shortNameOf'
import { releasePaths } from '../library/freeNames'
import { isHeldBack } from '../rights/isHeldBack'
import { type Destination, chooseDestination, nameIn } from './destination'
import { downloadName } from './downloadName'
import { extensionOf, sizeOf, tenantOf } from './fileFields'
import { takeName } from './takeName'
import { showTransferListToast } from './transferListToast'

export interface DownloadOptions extends FileScope {
  fileInfo: Fields
  contentType?: number
  /** The user says where to. */
  isSaveAs?: boolean
  /** Where to, when the caller knows. */
  downloadPath?: string
}

export interface DownloadedFile {
  /** Its name on the disk. */
  suffixFileName: string
  location: string
}

const { DOWNLOADING, COMPLETE, WAITING } = TransferState
/** Files by their address are shown nowhere else: from this size on the user is told where to look. */
const noticeableSize = 2 * 1024 * 1024

function taskOf(options: DownloadOptions, { path, name, replaces }: Destination): FileTransferTask {
  const { fileInfo: file, entityType } = options
  const fid = textOf(file.fid)
  // A file without a fid gets a url made from its path; with a fid the spread adds nothing.
  const bind = {
    ytenantId: tenantOf(options),
    entityType,
    sourceType: SourceType.IM,
    replaces,
    ...(!fid && { url: KWIMCache.chat.getFileUrl(textOf(file.path)) }),
  }
  return {
    fileId: crypto.randomUUID(),
    path,
    name,
    fid,
    fileType: TransferFileType.FILE,
    size: sizeOf(file),
    extension: extensionOf(file),
    transferType: TransferType.DOWNLOAD,
    navigation: lang('来源: 聊天会话'),
    createTime: KWIMCache.clock.now(),
    bind: JSON.stringify(bind),
  }
}

/** Hands a download to the list of transfers. Resolves when it has ended: with its path, or with nothing. */
const transfer = (id: string, task: FileTransferTask) =>
  new Promise<string | undefined>(resolve => {
    const store = useCommonStore()
    // The watcher does not run at once, so stopWatching is set before this can be called. A second
    // call, such as from error after the watcher has fired, changes nothing because a promise
    // settles once.
    const end = (location?: string) => {
      stopWatching()
      resolve(location)
    }
    // one that the user stops reports nothing more
    const stopWatching = watch(
      () => Boolean(store.fileTransfer[id]),
      isKnown => isKnown || end(),
      { flush: 'sync' },
    )
    // Sent after the watcher is in place, so that a stop during the handover is noticed too. The
    // watcher reacts to a change, so the caller must have made the store entry before.
    $eventbus.$emit('addTransferFile', {
      allFiles: [task],
      rootFiles: [task],
      transferType: TransferType.DOWNLOAD,
      sourceType: SourceType.IM,
      progress: ({ percent }: LiveTransfer) =>
        store.update_file_transfer({ id, percent, state: DOWNLOADING }),
      success({ path: location }: LiveTransfer) {
        store.update_file_transfer({ id, state: COMPLETE, realState: COMPLETE, location })
        end(location)
      },
      error({ transferMessage, name }: LiveTransfer) {
        Toast(transferMessage || `${name} downloaded failed,please check the network`)
        store.update_file_transfer({ id })
        end()
      },
    })
  })

async function download(id: string, options: DownloadOptions): Promise<DownloadedFile | undefined> {
  const { fileInfo: file, contentType, isSaveAs } = options
  const store = useCommonStore()
  const fullName = downloadName(file, contentType)
  const shortFileName = shortNameOf(fullName)
  // The entry is made before the first wait, so a second request for the same id finds it running.
  // With isSaveAs it is made only after the user has chosen a place.
  if (!isSaveAs) {
    store.update_file_transfer({ id, percent: 0, state: DOWNLOADING, realState: WAITING, shortFileName: '' })
    if (!(await takeName(id, shortFileName))) return
  }
  const destination = await chooseDestination(fullName, extensionOf(file), options)
  if (!destination) {
    if (!isSaveAs) store.update_file_transfer({ id })
    return
  }
  // From here the path is taken, so each way out, the early return included, must pass the finally
  // that releases it.
  try {
    // stopped while the place was looked for
    if (!isSaveAs && !store.fileTransfer[id]) return
    if (isSaveAs) {
      store.update_file_transfer({
        id,
        percent: 0,
        shortFileName,
        realState: DOWNLOADING,
        state: DOWNLOADING,
      })
    }
    const task = taskOf(options, destination)
    const ended = transfer(id, task)
    // The wait comes after this, so the hint shows while the file is still coming. Exactly 2097152
    // bytes give no hint.
    if (!task.fid && task.size > noticeableSize) showTransferListToast()
    const location = await ended
    return location ? { suffixFileName: nameIn(location), location } : undefined
  } finally {
    releasePaths([destination.path])
  }
}

/** Downloads a file of a chat. Resolves when it is there, or with nothing when it will not come. */
export async function downloadIMFile(options: DownloadOptions): Promise<DownloadedFile | undefined> {
  const { fileInfo: file, ...scope } = options
  if (await isHeldBack({ ...scope, file })) return
  const id = textOf(file.fid) || textOf(file.path)
  if (!id) return void logger.warn({ message: '未获取到文件下载地址', extra: { name: file.name } })
  const store = useCommonStore()
  if (store.fileTransfer[id]?.state === DOWNLOADING) return void showTransferListToast()
  try {
    return await download(id, options)
  } catch (error) {
    // A failed download must not go on counting as running, or the next request would only show
    // the list.
    store.update_file_transfer({ id })
    throw error
  }
}
