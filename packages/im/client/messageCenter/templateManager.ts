/*
 * Fetches message and notification templates from a given time on, and the to-do types as a whole.
 * No time is remembered here, so the caller has to keep it and pass it as `ts`.
 */
import { operation } from '../requests/operation'
import type { KWIMChat } from '../types'
import { type Credentials, messageCenter } from './access'

interface Since extends Credentials {
  /** The server's time of the last answer. */
  ts?: number
}

export interface Templates {
  data?: Record<string, unknown>[]
  nextTs?: number
  [field: string]: unknown
}

/** The templates that cards, notifications and to-dos are drawn from. */
export function createTemplateManager(chat: KWIMChat) {
  const { get, credentials } = messageCenter(chat)

  // Makes the operation for one folder. `ts` ends the path and the rest becomes credentials: 1700
  // gives `tab/incremental/1700`, while a missing time or 0 gives `tab/incremental/-1`.
  const changed = (folder: string) =>
    operation(({ ts, ...user }: Since) =>
      get<Templates>(`${chat.getServletPath().REST_V1_MSG_TPL}${folder}/${ts || -1}`, credentials(user)),
    )

  return {
    getMessageTemplate: changed('template/mirrel/incremental'),
    getNotifyTemplate: changed('tab/incremental'),
    getTodoTypeTemplate: operation((user: Credentials) =>
      get<{ result?: Record<string, unknown>[] }>(
        `${chat.getServletPath().REST_USER_TODO}types/i18n`,
        credentials(user),
      ),
    ),
  }
}

export type TemplateManager = ReturnType<typeof createTemplateManager>
