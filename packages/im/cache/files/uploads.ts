import { fieldsOf, textOf } from '#common/json'
import { logger } from '#common/logger'
import { CHAT_TYPE, type Callbacks, type ChatType, IMFile, MESSAGE_CONTENT_TYPE } from '#im/client'
import { KWIMCache } from '../cache'
import { SEND_STATE } from '../config/vocabulary'
import { IMGroup } from '../groups/group'
import type { IMMessage } from '../messages/message'
import { timeBelow } from '../messages/writingOrder'
import { mayEditOnline } from './fileRecord'

const PICTURE = 1

export type LocalFile = Pick<IMFile, 'size' | 'name' | 'path' | 'width' | 'height'>

interface Upload {
  /** The message's id. */
  id: string
  spaceId?: string
  type: ChatType
  to: string
  /** 1 for a picture. */
  mediaType?: number
}

export interface UploadedFile extends Upload {
  res: { attachId?: string; fileUrl?: string; fileName?: string; fid?: string }
  digestText?: string
}

interface Outcome {
  success?: (message: IMMessage, options: UploadedFile) => void
  error?: Callbacks['error']
}

const contentTypeOf = (mediaType?: number) =>
  mediaType === PICTURE ? MESSAGE_CONTENT_TYPE.IMAGE : MESSAGE_CONTENT_TYPE.FILE

/** Shows a file in its conversation while it is on its way to the service. */
export function addUploadFile(file: LocalFile, upload: Upload): IMMessage | undefined {
  const { id, type, to, mediaType } = upload
  const isPicture = mediaType === PICTURE
  const { size, name, path, width, height } = file
  const content = new IMFile({
    id,
    size,
    name,
    path,
    width,
    height,
    fileEdit: mayEditOnline(),
    fileSysVersion: 1,
    ...(!isPicture && { fid: id, location: path }),
  })
  const me = KWIMCache.chat.getUserID()
  const parties = type === CHAT_TYPE.CHAT ? { from: me, to } : { from: { room: to, roster: me }, to: me }
  const message = KWIMCache.getMessageManager().updateCache({
    id,
    type,
    ...parties,
    sendState: SEND_STATE.UPLOADSTART,
    temped: true,
    data: {
      contentType: contentTypeOf(mediaType),
      dateline: timeBelow(to, KWIMCache.clock.now()),
      content,
    },
  })
  return isPicture ? undefined : message
}

/** What others get of an uploaded file. */
function uploadedContent(
  { data, opposite }: IMMessage,
  { res, mediaType, digestText }: UploadedFile,
): IMFile {
  const { id, name, size, width, height, fileEdit } = fieldsOf(data.content) as Partial<IMFile>
  const kind =
    mediaType === PICTURE
      ? ({ original: 1, width, height } as const)
      : { fileSysVersion: 1, fileEdit: fileEdit ?? mayEditOnline() }
  const content = new IMFile({ id, name, size, path: res.attachId, ...kind })
  if (!res.fileUrl) return content
  const hasDigest = opposite instanceof IMGroup && opposite.superFlag
  const { fileUrl: path, fileName, fid } = res
  content.build({ path, attachId: path, name: fileName, fid, fileSysVersion: 1 })
  content.fileDigest = (hasDigest && digestText) || ''
  return content
}

/** Sends the message of an uploaded file, in the place of the one that has shown its upload. */
export function sendFileMessage(options: UploadedFile & Outcome, file: { path?: string }): void {
  const { id, to, type, mediaType, success, error } = options
  const messages = KWIMCache.getMessageManager()
  const upload = messages.get(id)
  if (!upload) {
    logger.error({ message: '未找到对应的文件消息', extra: { id, to, type } })
    return error?.()
  }
  const content = uploadedContent(upload, options)
  if (!content.path) return error?.({ message: ' 未获取到文件路径' })
  void messages.sendMessage({
    id,
    to,
    type,
    contentType: contentTypeOf(mediaType),
    body: { content },
    location: file.path,
    success(message) {
      // until now the message's id has stood in for that of the file
      const isStandIn = textOf(fieldsOf(message.data.content).fid) === id
      if (isStandIn) message.build({ data: { content: { fid: '' } } })
      success?.(message, options)
    },
    error,
  })
}
