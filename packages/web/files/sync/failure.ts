import { fieldsOf } from '#common/json'
import { lang } from '#common/language'
import { isError } from '#http'
import type { SyncReply } from '#http/uploadRecords'

export const SyncAction = { RETRY: 1, OVERWRITE: 2, CREATE: 3, CONTINUE: 4 } as const

/** The policy of a folder whose files take the places of those with the same names. */
export const overwrites = 3
/** Of one whose files stand beside them, under names of their own. */
export const keepsBoth = 4

/** What the user makes of a file whose name is taken; it stands in the place of the folder's policy. */
export const decisions = { newVersion: 1, newFile: 2 } as const
export type SyncDecision = (typeof decisions)[keyof typeof decisions]

export interface SyncFailure {
  message: string
  /** What the user can do about it. */
  actions: number[]
  /** Nobody has refused it: it may go well the next time. */
  isPassing: boolean
}

const busy = [408, 425, 429]

function isPassing(reason: unknown): boolean {
  if (!isError(reason)) return false
  const { status } = reason.response
  return !status || status >= 500 || busy.includes(status)
}

/** How a folder goes on that has lost its place here or in the cloud. Only the one here comes back by itself. */
export const wayOn = ({ fid }: { fid: string }) =>
  lang(fid ? '本地文件夹恢复后会自动继续同步' : '如需继续同步，请取消自动同步后重新新建')

/** Why a step did not go well; nothing when it did. */
export function failureOf(reply: unknown): SyncFailure | undefined {
  if (isError(reply)) {
    return { message: reply.response.message, actions: [SyncAction.RETRY], isPassing: isPassing(reply) }
  }
  const { success, errorMessage, message, availableActions } = fieldsOf(reply) as SyncReply
  if (success) return
  return {
    message: errorMessage || message || lang('同步异常'),
    actions: availableActions ?? [SyncAction.RETRY],
    isPassing: false,
  }
}
