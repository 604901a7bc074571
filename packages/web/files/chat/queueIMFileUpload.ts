/*
 * Uploads a chat file through the shared list of transfers and then sends its message. The task
 * goes out by an event; its callbacks update the progress, send the message once the service has
 * given a fid, or mark it failed. Two collections decide how a retry goes on: leftToDo holds the
 * step to repeat after the transfer itself was done, and queued tells whether the list already has
 * the file. With neither, as after a restart, the upload is rebuilt from the kept record.
 */
import type { FileTarget, UploadFile } from '#common/chatUploads'
import { $eventbus } from '#common/eventbus'
import { fieldsOf, numberIn, textOf } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { runCommand } from '#common/shell'
import {
  type FileTransferTask,
  type LiveTransfer,
  SourceType,
  TransferFileType,
  TransferState,
  TransferType,
} from '#common/transfer'
import { vuexBridge } from '#common/vuexBridge'
import { KWIMCache } from '#im/cache'
import type { ChatType } from '#im/client'
import { Toast, fileNameExtension, useCommonStore } from '#web/base'
import { keepUpload, keptUpload } from './keptUploads'
import { markFailed, markUnreadable } from './uploadState'

/** Messages that failed after the list of transfers was done with their files, by their ids: what is left to do. */
const leftToDo = new Map<string, () => void>()

/** Messages whose files the list of transfers has got from this page. */
const queued = new Set<string>()

const endTransfer = (id: string) => useCommonStore().update_file_transfer({ id })

function fail(id: string, reason?: string) {
  markFailed(id, reason)
  endTransfer(id)
}

/** Stands in the message until the service has summed the file up. */
function digestTextFor({ fileExt, size }: Record<string, unknown>) {
  // The type must be in the list and the size within the limit; a size equal to the limit still
  // counts, and a missing one is taken as 0.
  const { SUMMARY_SUPPORTED_FILE_TYPE, SUMMARY_FILE_SIZE_LIMIT } = KWIMCache.getConfig()
  const hasDigest =
    SUMMARY_SUPPORTED_FILE_TYPE.includes(textOf(fileExt)) && SUMMARY_FILE_SIZE_LIMIT >= (numberIn(size) ?? 0)
  return hasDigest ? '正在为您生成摘要总结...' : undefined
}

/** Makes the message that has shown the upload the message of the file. */
function sendUploadedFileMessage(task: LiveTransfer, target: FileTarget) {
  const { to, type, spaceId } = target
  const { fileId: id, bindResult = {}, path } = task
  endTransfer(id)
  KWIMCache.getFileManager().sendFileMessage(
    {
      id,
      to,
      type: type as ChatType,
      spaceId,
      res: bindResult,
      digestText: digestTextFor(bindResult),
      success() {
        $eventbus.$emit('imFileTransferFinished', task)
      },
      error(reason) {
        const message = textOf(fieldsOf(reason).message)
        // What is left is just the message: the file is with the service already, so the retry
        // must not upload it again.
        leftToDo.set(id, () => sendUploadedFileMessage(task, target))
        fail(id, message)
        Toast(message)
      },
    },
    { path },
  )
}

function taskOf(id: string, file: UploadFile, target: FileTarget): FileTransferTask {
  const { to, type, entityType, directBucket, dirId } = target
  const { name, size, path = '' } = file
  const entity = fieldsOf(target.entity)
  // An empty space falls back to that of the signed-in user, since || passes over empty text.
  const bind = {
    sourceType: SourceType.IM,
    directBucket,
    entityType,
    spaceId: textOf(entity.spaceId) || vuexBridge.getLogonUser()?.qz_id,
    ytenantId: textOf(entity.ytenantId),
    to,
    type,
    dirId,
    authId: 'publicService',
    ...('tempZip' in file && { tempZip: file.tempZip }),
  }
  return {
    fileId: id,
    name,
    size,
    path,
    relativePath: path,
    extension: fileNameExtension({ name }),
    navigation: lang('来源: 聊天会话'),
    fileType: TransferFileType.FILE,
    transferType: TransferType.UPLOAD,
    createTime: KWIMCache.clock.now(),
    bind: JSON.stringify(bind),
  }
}

function keep(id: string, file: UploadFile, { entity, ...target }: FileTarget) {
  const { name, size, path } = file
  // Of the entity only the two ids that taskOf reads are kept, so the record stays small and
  // plain.
  const { spaceId, ytenantId } = fieldsOf(entity)
  const place = { ...target, entity: { spaceId: textOf(spaceId), ytenantId: textOf(ytenantId) } }
  keepUpload(id, {
    file: { name, size, path, ...('tempZip' in file && { tempZip: file.tempZip }) },
    target: place,
  })
}

/** Uploads a file through the list of transfers, for the message with that id. */
export function queueIMFileUpload(id: string, file: UploadFile, target: FileTarget) {
  queued.add(id)
  keep(id, file, target)
  const task = taskOf(id, file, target)
  const showProgress = (percent?: number) =>
    useCommonStore().update_file_transfer({ id, percent, state: TransferState.UPLOADING })
  // The entry stands at 0 before the list has reported anything.
  showProgress(0)
  $eventbus.$emit('addTransferFile', {
    allFiles: [task],
    rootFiles: [task],
    transferType: TransferType.UPLOAD,
    sourceType: SourceType.IM,
    progress: ({ percent }) => showProgress(percent),
    success(done) {
      const { tempZip } = done.bindInfo
      if (done.bindResult?.fid) {
        // The temporary zip goes only once there is a fid; without one the retry set below queues
        // the same file again and may still need it.
        if (tempZip) runCommand('fs-rm', { path: tempZip })
        return sendUploadedFileMessage(done, target)
      }
      leftToDo.set(id, () => queueIMFileUpload(id, file, target))
      logger.error({ message: '未查询到fid', extra: { bindResult: done.bindResult } })
      Toast(lang('未查询到文件 fid'))
      fail(id, done.transferMessage)
    },
    // Nothing is put in leftToDo here, so a retry hands the id back to the list of transfers.
    error: ({ transferMessage }) => fail(id, transferMessage),
  })
}

/** Goes on from where the message with that id failed: a file that lies with the service is not uploaded again. */
export async function retryFileUpload(id: string) {
  const goOn = leftToDo.get(id)
  if (!goOn && queued.has(id)) return void $eventbus.$emit('retryTransferFile', id)
  // Removed before it runs, because the step may fail and put a new entry under the same id, which
  // a later delete would wipe.
  leftToDo.delete(id)
  if (goOn) return goOn()
  const kept = await keptUpload<{ file: UploadFile; target: FileTarget }>(id)
  if (kept) queueIMFileUpload(id, kept.file, kept.target)
  else markUnreadable(id)
}
