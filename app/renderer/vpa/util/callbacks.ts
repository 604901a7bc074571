import { type Fields, fieldsOf, isRecord, textOf } from '#common/json'

/** How the container's calls end: with a result, or with none and what went wrong. */
export type Callback = (result?: CallResult, error?: unknown) => void
export interface CallResult {
  status: boolean
  message?: unknown
}

const succeeded = ({ code, status }: Fields) =>
  code === undefined ? status !== false : ['0', '200'].includes(textOf(code))

/** What a reply holds. One that reports a failure rejects with it: its `message` or `msg` is what the user reads. */
export async function processCallbackData(result?: CallResult): Promise<Fields> {
  const { status = false, message } = result ?? {}
  if (status && message === undefined) return {}
  if (status && isRecord(message) && succeeded(message)) return fieldsOf(message.data)
  throw isRecord(message) ? message : { message: textOf(message) }
}
