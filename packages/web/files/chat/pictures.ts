/*
 * Uploads pictures and sends each as a message of its own, to one conversation or several. The
 * message appears first with a local preview, the upload follows, and the id that the service
 * gives is then sent under the same message id. Until that has succeeded the picture and its
 * target stay in waiting, with a kept copy beside them, so a retry can run the same upload again.
 * Storing a picture stands apart from this state and gives just the id or an error.
 */
import type { ForwardTarget } from '#common/actions/forwarding'
import { type ChatImage, type KeptImage, type UploadTarget, fromKept, toKept } from '#common/chatUploads'
import { $eventbus } from '#common/eventbus'
import { fieldsOf, textOf } from '#common/json'
import { logger } from '#common/logger'
import { KWIMCache } from '#im/cache'
import type { ChatType } from '#im/client'
import { Toast, readFileAsDataUrl, sourceToFile } from '#web/base'
import { keepUpload, keptUpload } from './keptUploads'
import { pictureForm, uploadName } from './pictureForm'
import { markFailed, markUnreadable } from './uploadState'

const PICTURE = 1

interface Sending {
  image: ChatImage
  target: UploadTarget
}

/** Messages whose pictures are not with the service yet, by their ids: what another attempt needs. */
const waiting = new Map<string, Sending>()

/** Stores a picture with the service. Resolves with what it is downloaded by. */
export async function storePicture(image: ChatImage, receiver: string): Promise<string> {
  const { file, ...copies } = image
  // What is no File is taken as already stored: its path is the answer and nothing is uploaded.
  if (!(file instanceof File)) return file.path
  const { name, type, size } = file
  const query = { mediaType: PICTURE, name: uploadName(file), receiver, type, size } as const
  try {
    const { attachId } = await KWIMCache.chat.uploadResource(pictureForm(file, copies), query)
    // An answer without an id throws inside the try, so it is logged and passed on like a lost
    // connection.
    if (attachId) return attachId
    throw new Error('上传成功但未返回文件标识')
  } catch (error) {
    logger.error({ message: '上传图片失败', extra: { name, size, error } })
    throw error
  }
}

/** Says whether it was sent. */
async function upload(id: string, { image, target }: Sending): Promise<boolean> {
  const { to, spaceId } = target
  const type = target.type as ChatType
  // The error was logged in storePicture, so here it is reduced to a missing id.
  const attachId = await storePicture(image, to).catch(() => undefined)
  if (!attachId) {
    markFailed(id)
    return false
  }
  // An error from the service resolves to false; waiting keeps its entry, so a retry uploads the
  // picture again.
  return new Promise(resolve =>
    KWIMCache.getFileManager().sendFileMessage(
      {
        id,
        to,
        type,
        spaceId,
        mediaType: PICTURE,
        res: { attachId },
        success() {
          waiting.delete(id)
          resolve(true)
        },
        error(reason) {
          markFailed(id)
          Toast(textOf(fieldsOf(reason).message))
          resolve(false)
        },
      },
      image.file,
    ),
  )
}

/** Sends a picture. Its message shows it while it is on its way. Says whether it was sent. */
export async function sendImageMessage({ image, target }: Sending): Promise<boolean> {
  const { file, thumbImg } = image
  const { name, size, width, height } = file
  const id = crypto.randomUUID()
  // The thumbnail is preferred as preview; without one the whole file is read, which delays the
  // message until that is done.
  const path = thumbImg?.base64 ?? (file instanceof File ? await readFileAsDataUrl(file) : file.path)
  KWIMCache.getFileManager().addUploadFile(
    { name, size, width, height, path },
    { id, to: target.to, type: target.type as ChatType, spaceId: target.spaceId, mediaType: PICTURE },
  )
  waiting.set(id, { image, target })
  const { to, type, spaceId } = target
  keepUpload(id, { image: toKept(image), target: { to, type, spaceId } })
  $eventbus.$emit('goToLatestMessage', target.to)
  $eventbus.$emit('cancelReplyMessageContent', target.to)
  return upload(id, { image, target })
}

/** Sends one picture, given as its data address, to several conversations. Answers with those that got it. */
export async function sendImageToTargets({
  targets,
  image,
}: {
  targets: readonly ForwardTarget[]
  image: string
}): Promise<ForwardTarget[]> {
  const file = await sourceToFile(image)
  if (!file) return []
  // Failed uploads answer false instead of rejecting, so one lost conversation does not hide the
  // others. The answers keep the order of targets, which the filter below relies on.
  const isSent = await Promise.all(
    targets.map(({ id, member_id, type = 'chat' }) =>
      sendImageMessage({ image: { file }, target: { to: id || member_id || '', type } }),
    ),
  )
  return targets.filter((_target, index) => isSent[index])
}

async function readKept(id: string): Promise<Sending | undefined> {
  const kept = await keptUpload<{ image: KeptImage; target: UploadTarget }>(id)
  return kept && { ...kept, image: fromKept(kept.image) }
}

export async function retryImageUpload(id: string) {
  const sending = waiting.get(id) ?? (await readKept(id))
  if (sending) await upload(id, sending)
  else markUnreadable(id)
}
