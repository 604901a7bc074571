import { resourceUploader } from '../requests/resourceUpload'
import type { KWIMChat } from '../types'
import { uploadProgressManager as progress } from './uploadProgress'

const ATTEMPTS = 3
const PAUSE = 1000

/** Stores a text as a file with the IM service. Resolves with what the file is downloaded by. */
export function textUploader(chat: KWIMChat) {
  const { clock, logger } = chat.surroundings
  const store = resourceUploader(chat)

  function fileOf(text: string): File {
    const time = new Date(clock.now()).toISOString().replace(/[:.]/g, '-')
    return new File([text], `large_message_${time}.txt`, { type: 'text/plain' })
  }

  async function send(file: File, receiver: string, traceId: string) {
    const { name, size, type } = file
    const form = new FormData()
    form.append('file', file)
    form.append('name', name)
    try {
      return await store(form, { mediaType: 2, name, receiver, type, size }, ({ loaded, total }) => {
        if (total) progress.setProgress(traceId, Math.round((loaded / total) * 100))
      })
    } catch (err) {
      logger.error({ message: '上传失败', traceId, extra: { err } })
      throw err
    }
  }

  async function attemptOnce(text: string, receiver: string): Promise<string> {
    const traceId = progress.generateUploadId()
    logger.info({ message: '开始上传大文本内容', traceId })
    progress.setProgress(traceId, 10)
    try {
      const answer = await send(fileOf(text), receiver, traceId)
      const address = answer.url || answer.data?.url || answer.attachId
      if (!address) {
        logger.error({ message: '上传成功但未返回URL', traceId, extra: answer })
        throw new Error('上传成功但未返回URL')
      }
      logger.info({ message: '大文本内容上传成功', traceId, extra: answer })
      return address
    } finally {
      progress.clearProgress(traceId)
    }
  }

  return async function upload(text: string, receiver: string, attempt = 1): Promise<string> {
    try {
      return await attemptOnce(text, receiver)
    } catch (err) {
      logger.error({ message: '上传大文本内容失败', extra: { attempt, err } })
      if (attempt === ATTEMPTS) throw err
      logger.info({ message: '准备重试上传', extra: { remainRetries: ATTEMPTS - attempt } })
      await new Promise<void>(done => void clock.after(PAUSE, done))
      return upload(text, receiver, attempt + 1)
    }
  }
}
