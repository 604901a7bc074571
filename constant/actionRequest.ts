import type { ErrorCode } from '#constant/errorCode'

/** A page asks for a shell action. */
export interface ActionRequest {
  action: string
  data?: unknown
  /** Unique within the page. */
  id: string
}

/** The request comes back with how it ended. */
export interface ActionReply extends ActionRequest {
  code: ErrorCode
  result?: unknown
  error?: string
}

/** A bus event on its way to a page. */
export interface BusMessage {
  action: 'emit'
  data: { event: string; data: unknown }
}
