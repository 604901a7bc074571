/*
 * Uploads pictures and asks the file service about rights, supported kinds and the size limit. The
 * three questions go through `answer` with the reply as it is. `picUpload` awaits its reply and
 * runs the callbacks itself, because a failure must first be reshaped by `failureOf` and logged.
 */
import { fieldsOf } from '#common/json'
import { logger } from '#common/logger'
import { vuexBridge } from '#common/vuexBridge'
import { call, servicePath } from '../call'
import { type ServiceError, isError } from '../serviceError'
import { type Callbacks, answer, asItIs, run } from './answer'
import type { Session } from './groupReference'

/**
 * The upload casts the reply to this type without checking it, so the fields are as the service
 * sent them.
 */
export interface StoredPicture {
  id: string
  bucketUrl: string
}

/** A failed upload with the service's own text in the place where older callers look for it. */
export type UploadFailure = Record<string, unknown> & {
  /**
   * Taken from the error itself, even when the reply's own fields hold another `code`.
   */
  code: string | number
  msg: string
  /**
   * The error's message, which can differ from the service's text in `msg`.
   */
  message: string
  responseJSON: { msg: string }
}

function failureOf({ code, msg, message, response }: ServiceError): UploadFailure {
  // Later fields win: with "a" as `msg` in the response and "b" in its `data`, the text is "b",
  // and it lands in both `msg` and `responseJSON.msg`.
  const own = { ...response, ...fieldsOf(response.data) }
  // An empty or missing text in the reply gives way to the error's own `msg`.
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
  // The time in milliseconds is joined to the code, so uploads under one code get different ids
  // unless they start in the same millisecond.
  form.append('businessId', `${fileCode}${Date.now()}`)
  // Form fields hold texts, hence "false" in quotes.
  form.append('usePrivateBucket', 'false')
  form.append('isCooperateGroup', 'false')
  form.append('file', file)
  const reply = await call.post<StoredPicture>('/ombra-apcom-file/rest/pc/file/upload', form, { timeout: 0 })
  // a reply without an envelope code comes whole
  const picture = fieldsOf(reply).data ?? reply
  // Success leaves here, so everything below deals with a `ServiceError`.
  if (!isError(reply)) return run(() => success?.(picture as StoredPicture))
  const failure = failureOf(reply)
  logger.error({ message: '文件上传失败', extra: { code: failure.code, message: failure.msg } })
  run(() => error?.(failure))
}

/** What the user may do with files online. */
export const getUserAuth = ({
  memberId,
  accessToken,
  qz_id: qzId,
  ...callbacks
}: { memberId: string; accessToken?: string; qz_id?: string } & Callbacks<{ permission?: unknown }>) =>
  answer(
    call.get<{ permission?: unknown }>(
      `/ombra-apcom-file/rest/v1/userAuth/${encodeURIComponent(memberId)}`,
      { accessToken, business_tenant_id: vuexBridge.getTenantIdBySpaceId(qzId ?? '') },
      { qzId },
    ),
    callbacks,
    asItIs,
  )

/** Which kinds of files can be read and changed online, when that is newer than `ts`. */
export interface FileSupport {
  update?: boolean
  nextTs?: number
  previewList?: unknown[]
  editList?: unknown[]
}

export const getFileSupport = ({ ts = '', ...callbacks }: { ts?: number | '' } & Callbacks<FileSupport>) =>
  answer(call.get<FileSupport>('/ombra-apcom-file/rest/v1/file/support', { ts }), callbacks, asItIs)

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
