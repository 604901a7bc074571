/*
 * Holds requests open until a result arrives, their time runs out or the client shuts down. Each
 * waiting id has one function in `waiting`, and all three ways call it; the first to do so removes
 * the entry, so the others find nothing. The promises do not reject: failures come as results with
 * `ok: false` and a code.
 */
import { CLI_COMMAND_TIMEOUT_MS } from '#main/commands/payload'

export interface CliResult {
  ok: boolean
  code?: string
  requestId?: string
  error?: string
  [field: string]: unknown
}

const timeoutText = 'CLI 指令执行超时，请确认Korvane已登录且 IM 已就绪'
const shutdownText = 'Korvane正在退出，CLI 指令未完成'

/** Requests that wait for what the main page makes of them. */
export function createCliResults() {
  const waiting = new Map<string, (result: CliResult) => void>()

  return {
    isWaiting: (requestId: string) => waiting.has(requestId),

    waitForCliCommandResult(requestId: string, timeout = CLI_COMMAND_TIMEOUT_MS): Promise<CliResult> {
      if (!requestId) {
        const error = 'Missing CLI requestId'
        return Promise.resolve({ ok: false, code: 'CLI_REQUEST_ID_MISSING', error })
      }
      // Overwriting the entry would cut the first request off from its result, and its timer would
      // later remove the second one's entry.
      if (waiting.has(requestId)) {
        const error = 'CLI 指令重复，请稍后重试'
        return Promise.resolve({ ok: false, code: 'CLI_DUPLICATE_REQUEST', requestId, error })
      }
      return new Promise(done => {
        const settle = (result: CliResult) => {
          clearTimeout(timer)
          waiting.delete(requestId)
          done(result)
        }
        const late = { ok: false, code: 'CLI_RESULT_TIMEOUT', requestId, error: timeoutText }
        const timer = setTimeout(settle, timeout, late)
        waiting.set(requestId, settle)
      })
    },

    /** False when nobody waits for it any more. */
    resolveCliCommandResult(result: { requestId: string; [field: string]: unknown }): boolean {
      const settle = waiting.get(result.requestId)
      // Only a plain `false` counts as failure; a result without `ok` becomes a success.
      settle?.({ ...result, ok: result.ok !== false })
      return settle !== undefined
    },

    clearCliCommandResults(error = shutdownText) {
      // `settle` deletes the entry being visited, which a Map allows during a loop without
      // skipping the rest.
      for (const [requestId, settle] of waiting) {
        settle({ ok: false, code: 'CLI_APP_SHUTDOWN', requestId, error })
      }
    },
  }
}
