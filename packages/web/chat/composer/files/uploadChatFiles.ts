/*
 * Sends files, folders and long texts into a conversation through the page's upload action.
 * Folders are packed and texts written to a temporary path first, and both then go through
 * uploadMade, which removes that file if the upload fails. Failures end here as log entries,
 * messages to the user or a false result, so callers get no rejection from them.
 */
import type { FileTarget, UploadFile } from '#common/chatUploads'
import { formatTimestamp } from '#common/dateText'
import { nameToSend } from '#constant/fileNames'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { askShell } from '#common/shell'
import { temporaryPath } from '#common/temporaryPath'
import { Toast } from '#web/base'
import { isEmptyFolder, isFolder, pathOf, removeFile, sizeOf } from './disk'
import { uploadLimits } from './uploadLimits'
import { isTooLarge, sizeLimitText } from './vetUploadFiles'

/**
 * The bucket setting is read at each upload, so a later change of the limits counts.
 */
const upload = (file: UploadFile, target: FileTarget) =>
  pageActions.uploadIMFile({ file, target: { ...target, directBucket: uploadLimits.directBucket } })

/** A file that was made for the upload alone goes when there is none. */
async function uploadMade(tempZip: string, name: string, target: FileTarget) {
  try {
    await upload({ name, tempZip, size: await sizeOf(tempZip) }, target)
  } catch (error) {
    removeFile(tempZip)
    // Thrown on so that the caller still learns of the failure after the cleanup.
    throw error
  }
}

async function uploadFolder(path: string, target: FileTarget) {
  if (isEmptyFolder(path)) return Toast(lang('不支持上传空文件夹'))
  const output = await temporaryPath('tmp', 'zip')
  try {
    await askShell('fs-zip', { output, level: 0, directorys: [{ path }] })
  } catch (error) {
    logger.error({ message: '文件压缩失败', extra: { path, error } })
    return Toast(lang('文件压缩失败，请重新上传！'))
  }
  // The size of the archive is known only after packing, so the limit is checked here and the
  // archive removed when it is above.
  if (isTooLarge(await sizeOf(output))) {
    removeFile(output)
    return Toast(sizeLimitText())
  }
  // The last part that is not empty is taken, so /home/a/docs/ with its closing slash still gives
  // docs.
  const name = nameToSend(path.split(/[\\/]/).findLast(Boolean) ?? '')
  return uploadMade(output, `${name}.zip`, target)
}

/** Sends each file into the conversation; a folder goes as an archive. One that fails does not keep the others. */
export async function uploadChatFiles(files: readonly UploadFile[], target: FileTarget) {
  const sent = await Promise.allSettled(
    files.map(async file => {
      const path = pathOf(file)
      if (path && isFolder(path)) return uploadFolder(path, target)
      // The path is set on the object itself, because a spread copy of a File would lose its name,
      // size and content.
      if (path && !file.path) Object.assign(file, { path })
      return upload(file, target)
    }),
  )
  for (const one of sent) {
    if (one.status === 'rejected') logger.error({ message: '发送文件失败', extra: { error: one.reason } })
  }
}

/** Sends a text as a file. Resolves with whether it is on its way. */
export async function sendLongTextAsFile(text: string, target: FileTarget): Promise<boolean> {
  try {
    const path = await temporaryPath('Text', 'txt')
    // Only a failed writing tells the user here; a failed upload is just logged and gives false.
    await askShell('fs-writeFile', path, text).catch((error: unknown) => {
      Toast(lang('长文本转文档失败，请重试！'))
      throw error
    })
    await uploadMade(path, `Text_${formatTimestamp(Date.now(), 'yyyy-MM-dd-HH-mm-ss')}.txt`, target)
    return true
  } catch (error) {
    logger.error({ message: '长文本转文档失败', extra: { length: text.length, error } })
    return false
  }
}
