/** The service's answer as callers read it. `message` is always there. */
export interface ErrorResponse {
  status?: number
  code?: string | number
  message: string
  msg?: string
  data?: unknown
}

/** The one shape that every failed request has, whether the service refused it or never answered. */
export class ServiceError extends Error {
  override readonly name = 'ServiceError'
  readonly code: string | number
  readonly msg: string
  readonly response: ErrorResponse
  readonly request: { url: string; method: string }

  constructor(failure: {
    code: string | number
    message: string
    response?: Partial<ErrorResponse>
    request?: { url: string; method: string }
  }) {
    super(failure.message)
    this.code = failure.code
    this.msg = failure.message
    this.response = { ...failure.response, message: failure.message }
    this.request = failure.request ?? { url: '', method: '' }
  }
}

export const isError = (value: unknown): value is ServiceError => value instanceof ServiceError
