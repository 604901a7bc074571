import { fieldsOf, textOf } from '#common/json'
import { logger } from '#common/logger'
import { plainHttp } from '#http'
import type { UploadAddress } from './transferQueue'

interface UploadOptions {
  signal?: AbortSignal
  onProgress?: (loaded: number, total: number) => void
}

const accepted = new Set<unknown>([undefined, null, 0, 200, '0', '200'])

/** Sends one body to an address that needs no envelope. Rejects with a text for the user. */
export class FileUploader {
  async uploadFile(target: UploadAddress, body: Blob | FormData, { signal, onProgress }: UploadOptions = {}) {
    const { url, method = 'POST', headers = { 'Content-Type': 'multipart/form-data' } } = target
    const { status, data } = await plainHttp.send(method.toUpperCase(), url, body, {
      headers,
      timeout: 0,
      signal,
      onUploadProgress: ({ loaded, total }) => onProgress?.(loaded, total),
    })
    const { code, message } = fieldsOf(data)
    if (status !== 200 || !accepted.has(code)) throw new Error(textOf(message) || `HTTP ${status}`)
    logger.info({ message: '上传文件完成' })
    return data
  }
}
