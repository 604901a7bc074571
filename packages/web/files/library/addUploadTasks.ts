/*
 * Turns scanned files and folders into records for the transfer list. It first gets a task id from
 * the service, then settles once where the upload goes, and all records share both. Files and
 * folders are handed over as separate requests. A refused task id ends everything with a toast
 * before anything is queued.
 */
import { deploymentSettings } from '#common/deployment'
import { $eventbus } from '#common/eventbus'
import { lang } from '#common/language'
import type { LibraryUploadRequest, ScannedEntry } from '#common/library'
import { SourceType, type TransferBindInfo, TransferFileType, TransferType } from '#common/transfer'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'
import { Toast } from '#web/base'
import { showTransferListToast } from '../chat/transferListToast'
import { isFolderItem, transferRecords } from './transferRecords'

const { file } = serviceApi

/** How the target's tenant takes files, unless the request says it. What cannot be told counts as no. */
async function bucketOf({ ytenantId: tenantId, ...known }: LibraryUploadRequest) {
  // Only `directBucket` decides: if the request has it, the service is not asked, even when
  // `privateBucketFlag` is missing.
  if (known.directBucket !== undefined) return known
  const [bucket, flag] = await Promise.all([
    file.getDirectBucket({ tenantId }),
    file.getBucketFlag({ tenantId }),
  ])
  // `directBucket` arrives as text, so it is compared with `'true'`; any other text counts as no.
  return {
    directBucket: !isError(bucket) && bucket.directBucket === 'true',
    privateBucketFlag: !isError(flag) && flag.privateBucketFlag,
  }
}

async function bindOf(request: LibraryUploadRequest): Promise<TransferBindInfo> {
  // For an upload into a chat, `chatId` stands in for a missing group or sender id. Most fallbacks
  // use `??` and keep an empty string, but `authId` uses `||`, so an empty one is replaced by the
  // deployment's.
  const { memberId, dataFrom, dirId, to, ytenantId, fid, maxUploadSize, chatId } = request
  const { directBucket, privateBucketFlag } = await bucketOf(request)
  return {
    qzId: request.qzId ?? vuexBridge.getLogonUser()?.qz_id,
    memberId,
    groupId: request.groupId ?? chatId,
    dataFrom,
    dirId,
    fromId: request.fromId ?? chatId,
    to,
    orgId: request.yorgId ?? request.orgId,
    ytenantId,
    fid,
    maxUploadSize,
    directBucket,
    privateBucketFlag,
    sourceType: request.sourceType ?? SourceType.LIBRARY,
    authId: request.authId || deploymentSettings.libraryAuthId,
  }
}

const tellEmpty = () => void Toast(lang('请选择大于0KB的文件'))

/** Hands what was found on the disk to the transfer list. */
export async function addUploadTasks(items: readonly ScannedEntry[], request: LibraryUploadRequest) {
  const reply = await file.getUploadTaskId({ ytenantId: request.ytenantId })
  if (isError(reply)) {
    const { message, msg } = reply.response
    return void Toast(message || msg || lang('网络异常'))
  }
  const bind = await bindOf(request)
  const { navigation = '' } = request
  const transferType = TransferType.UPLOAD
  const add = (roots: readonly ScannedEntry[]) => {
    const allFiles = transferRecords(roots, { bind, navigation, transferType, taskId: reply.taskId })
    // Files without content get no record. When nothing remains, the user is told and no empty
    // request goes out.
    if (!allFiles.length) return tellEmpty()
    // Records without a `pid` have no parent, which makes them the rows at the top.
    const rootFiles = allFiles.filter(({ pid }) => !pid)
    $eventbus.$emit('addTransferFile', { allFiles, rootFiles, transferType })
    showTransferListToast()
  }
  const files = items.filter(({ fileType }) => fileType === TransferFileType.FILE)
  const folders = items.filter(isFolderItem)
  // Both calls may ask for the toast; it is debounced, so the user sees it once.
  if (files.length) add(files)
  if (folders.length) add(folders)
}
