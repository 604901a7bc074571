import { fieldsOf } from '#common/json'
import { logger } from '#common/logger'
import { call, servicePath } from '../call'
import { type ServiceError, isError } from '../serviceError'
import { type Callbacks, answer, asItIs, run } from './answer'
import { type Session } from './groupReference'

export interface StoredPicture {
  id: string
  bucketUrl: string
}

/** A failed upload with the service's own text in the place where older callers look for it. */
export type UploadFailure = Record<string, unknown> & {
  code: string | number
  msg: string
  message: string
  responseJSON: { msg: string }
}

function failureOf({ code, msg, message, response }: ServiceError): UploadFailure {
  const own = { ...response, ...fieldsOf(response.data) }
  const text = String(own.msg || msg)
  return { ...own, code, msg: text, message, responseJSON: { msg: text } }
}

export async function picUpload({
  file,
  fileCode = 'sorrel-ec-pc',
  success,
  error,
}: { file: Blob; fileCode?: string } & Callbacks<StoredPicture, UploadFailure>) {
  const form = new FormData()
  form.append('businessType', fileCode)
  form.append('businessId', `${fileCode}${Date.now()}`)
  form.append('usePrivateBucket', 'false')
  form.append('isCooperateGroup', 'false')
  form.append('file', file)
  const reply = await call.post<StoredPicture>('/ombra-apcom-file/rest/pc/file/upload', form, { timeout: 0 })
  // a reply without an envelope code comes whole
  const picture = fieldsOf(reply).data ?? reply
  if (!isError(reply)) return run(() => success?.(picture as StoredPicture))
  const failure = failureOf(reply)
  logger.error({ message: '文件上传失败', extra: { code: failure.code, message: failure.msg } })
  run(() => error?.(failure))
}

/** `maxSize` in bytes. */
export const getFileSizeLimit = ({
  token,
  sign,
  ytenantId,
  ...callbacks
}: Session & { ytenantId?: string; entityType?: number | string } & Callbacks<{ maxSize?: number }>) =>
  answer(
    call.get<{ maxSize?: number }>(
      servicePath('fileSizeLimit'),
      { token, sign, business_tenant_id: ytenantId },
      { tenantId: ytenantId },
    ),
    callbacks,
    asItIs,
  )
