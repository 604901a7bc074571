import { fromJson } from '#common/json'

/** An answer that says no, or none at all. */
export class RequestError extends Error {
  readonly status: number
  readonly body: unknown

  constructor(message: string, status = 0, body?: unknown) {
    super(message)
    this.status = status
    this.body = body
  }
}

export interface Request {
  url: string
  method?: string
  headers?: Record<string, string>
  body?: unknown
  signal?: AbortSignal
  /** In ms. So long the answer may take; one to a file as long as that is on its way. */
  patience?: number
}

/** A form brings its own type. */
const isReady = (body: unknown): body is string | FormData =>
  typeof body === 'string' || body instanceof FormData

/** The answer's body: what the JSON says, or the text as it came. */
export async function ask({
  url,
  method = 'GET',
  headers = {},
  body,
  signal,
  patience = 30_000,
}: Request): Promise<unknown> {
  const limits = [signal, body instanceof FormData ? undefined : AbortSignal.timeout(patience)]
  const hasBody = body !== undefined && !/^(get|head)$/i.test(method)
  const response = await fetch(url, {
    method,
    headers: { ...(!(body instanceof FormData) && { 'Content-Type': 'application/json' }), ...headers },
    ...(hasBody && { body: isReady(body) ? body : JSON.stringify(body) }),
    // whoever is sent elsewhere would take the token there
    redirect: 'error',
    signal: AbortSignal.any(limits.filter(limit => limit !== undefined)),
  })
  const text = await response.text()
  const answer = fromJson(text) ?? text
  if (!response.ok)
    throw new RequestError(`${response.status} ${response.statusText}`, response.status, answer)
  return answer
}
