import type { FileTarget, UploadFile } from '#common/chatUploads'
import { $eventbus } from '#common/eventbus'
import { logger } from '#common/logger'
import { askShell } from '#common/shell'
import { temporaryPath } from '#common/temporaryPath'
import { KWIMCache } from '#im/cache'
import type { ChatType } from '#im/client'
import { fileFromPath, makeImageThumbnails } from '#web/base'
import { sendImageMessage } from './pictures'
import { queueIMFileUpload } from './queueIMFileUpload'

/** Uploads are read from the disk. What another program put on the clipboard may never have been there. */
async function onDisk(file: UploadFile): Promise<UploadFile> {
  if (file.path || !(file instanceof File)) return file
  const { name, size } = file
  const tempZip = await temporaryPath('tmp', 'file')
  await askShell('fs-writeFile', tempZip, new Uint8Array(await file.arrayBuffer()))
  return { name, size, tempZip }
}

/** Its message is there at once, and shows how the upload goes. */
function sendAsFile(file: UploadFile, target: FileTarget) {
  const id = crypto.randomUUID()
  const { name, size, path = '' } = file
  const { to, spaceId } = target
  const type = target.type as ChatType
  KWIMCache.getFileManager().addUploadFile({ name, size, path }, { id, to, type, spaceId })
  $eventbus.$emit('goToLatestMessage', to)
  $eventbus.$emit('cancelReplyMessageContent', to)
  queueIMFileUpload(id, file, target)
}

/** Sends a local file. Pictures go as pictures, anything else through the list of transfers. */
export async function uploadIMFile({ file, target }: { file: UploadFile; target: FileTarget }) {
  const isPhoto = /\.(png|jpe?g)$/i.test(file.name)
  if (isPhoto || /\.gif$/i.test(file.name)) {
    const picture = file instanceof File ? file : await fileFromPath(file.path ?? '', file.name)
    try {
      if (!picture) throw new Error('unreadable file')
      const copies = isPhoto ? await makeImageThumbnails(picture) : {}
      return await sendImageMessage({ image: { file: picture, ...copies }, target })
    } catch (error) {
      logger.warn({ message: 'uploadIMFile --- 图片压缩失败,按文件发送', extra: { name: file.name, error } })
    }
  }
  sendAsFile(await onDisk(file), target)
}
