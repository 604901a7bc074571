import type { DatabaseLogLevel } from './log'

/** What shell and worker send each other. The worker serves one request after the other, in the order of arrival. */
export type DatabaseRequest =
  | { type: 'execSql'; method: string; sql: string; args: unknown[] }
  | { type: 'execSqlTimes' }
  | { type: 'exit' }

export interface RequestMessage {
  seq: number
  request: DatabaseRequest
  ts: number
}

export type WorkerMessage =
  | { type: 'response'; seq: number; error?: string; response?: unknown; ts: number }
  | { type: 'log'; level: DatabaseLogLevel; messages: unknown[]; ts: number }
