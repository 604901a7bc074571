import { isRecord, numberIn } from '#common/json'
import { type FailedRequest, ServiceError } from './serviceError'

const successCodes = new Set([0, 200, 100000002])
export const expiryCodes = new Set([100010003, 100010001, 10001])

export const isSuccessCode = (code: unknown) => successCodes.has(numberIn(code) ?? Number.NaN)

/** A proxy or a login page answered in the service's place. */
export const isMarkup = (body: unknown) => typeof body === 'string' && /^\s*<(!doctype html|html)/i.test(body)

const firstText = (...values: unknown[]) => String(values.find(value => value) ?? '')

export interface ReadReply {
  /** What the caller gets: data, or the error object of a refusal. */
  result: unknown
  expired?: boolean
}

/**
 * Takes the envelope {code, message, data} off. What has no envelope comes through as it is, and so does a
 * bare {code} other than 0: some services answer with a state in that form.
 */
export function readReply(body: unknown, status: number, request: FailedRequest): ReadReply {
  if (!isRecord(body) || body.code === undefined || body.code === null || body.code === '') {
    return { result: body }
  }
  const code = Number(body.code)
  const expired = expiryCodes.has(code)
  if (!expired && code !== 0 && Object.keys(body).length === 1) return { result: body }
  if (isSuccessCode(code)) return { result: body.data }
  const error = new ServiceError({
    code: body.code as string | number,
    message: firstText(body.message, body.msg),
    response: { ...body, status },
    request,
  })
  return { result: error, expired }
}
