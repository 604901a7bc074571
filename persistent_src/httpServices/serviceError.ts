/** What the service answered, or what is known of it. `message` is always there. */
export interface ErrorResponse {
  /** Absent when no answer came. */
  status?: number
  code?: string | number
  message: string
  msg?: string
  data?: unknown
  [field: string]: unknown
}

export interface FailedRequest {
  url: string
  method: string
}

interface Failure {
  code: string | number
  message: string
  /** What people read, where the message is for the log. */
  text?: string
  response?: Partial<ErrorResponse>
  request?: FailedRequest
}

/** The one shape that every failed request has, whether the service refused it or never answered. */
export class ServiceError extends Error {
  override readonly name = 'ServiceError'
  readonly code: string | number
  readonly msg: string
  readonly response: ErrorResponse
  readonly request: FailedRequest

  constructor({ code, message, text = message, response, request = { url: '', method: '' } }: Failure) {
    super(message)
    this.code = code
    this.msg = text
    this.response = { code, ...response, message: text }
    this.request = request
  }
}

export const isError = (value: unknown): value is ServiceError => value instanceof ServiceError

/** What a service says that is busy, or waits for a new session. */
const passing = [401, 408, 425, 429]

/** The service has understood the request, and says no to it: the next one would fare no better. */
export function isRefused(reason: unknown): boolean {
  const status = Number(isError(reason) && reason.response.status)
  return status >= 400 && status < 500 && !passing.includes(status)
}

/** So many refusals in a row are meant, after some ten minutes: a service that is being renewed says no meanwhile. */
export const MEANT = 15

/** For what is asked again and again. Says after each failure whether the service refuses it for good. */
export function lastingRefusal() {
  let refusals = 0
  return (reason: unknown): boolean => {
    refusals = isRefused(reason) ? refusals + 1 : 0
    if (refusals < MEANT) return false
    refusals = 0
    return true
  }
}

/** Nobody has said what became of the request: the service may have done what it was asked for. */
export const isUnanswered = ({ response: { status } }: ServiceError): boolean =>
  status === undefined || status >= 500
