/*
 * Asks the server for a user's to-dos and reports what has been seen or dismissed. Each method
 * builds its address from the chat's servlet paths and is wrapped in `operation`. No to-do is kept
 * between calls, and the user's id, tokens and server time are read from the chat when a method
 * runs, not when the manager is made.
 */
import { fieldsOf } from '#common/json'
import { path } from '../requests/imService'
import { operation } from '../requests/operation'
import type { KWIMChat } from '../types'
import { type Credentials, messageCenter } from './access'

interface TodoHistory {
  /** Only what is older. */
  beforeTs?: number
  todoState?: string | number
  pageSize?: number
}

interface TodoQuery {
  status?: string
  type?: string
  beforeTs?: number
  limit?: number
  skip?: number
}

interface ReadTodo extends Credentials {
  qz_id: string
  appId: string
  businessKey: string
  tenantId: string
}

type Todo = Record<string, unknown>

export interface TodoDigest {
  todoCount?: number
  unReadCount?: number
  /** The newest open to-do. */
  abstractItem: Todo
}

/** To-dos: what there is, and what the user has seen of it. */
export function createReceiptsManager(chat: KWIMChat) {
  const { get, post, credentials } = messageCenter(chat)
  const user = () => chat.getUserID()

  return {
    getTodoDigest: operation(async (options: Credentials) => {
      const url = `${chat.getServletPath().REST_TODO_V2}client/items/${user()}/digest`
      const digest = await get<Partial<TodoDigest>>(url, credentials(options))
      return { ...digest, abstractItem: fieldsOf(digest.abstractItem) }
    }),
    getHistoryTodo: operation(
      async ({ beforeTs = chat.getServerNow(), todoState = '', pageSize = 10 }: TodoHistory) => {
        const query = { token: chat.getToken(), userId: user(), beforeTs, todoState, pageSize }
        const { result } = await get<{ result?: Todo[] }>(`${chat.getServletPath().USER_TODO}items`, query)
        // An answer without a list counts as no to-dos, so callers can always iterate.
        return Array.isArray(result) ? result : []
      },
    ),
    getHistoryTodo2: operation(({ status, type, beforeTs, limit = 10, skip = 0 }: TodoQuery) => {
      const list = status === 'todo' ? 'todo' : 'done'
      // A `beforeTs` of 0 is sent as it is, and only a missing one becomes empty text. An empty
      // `type` is dropped.
      return get<{ list?: Todo[] }>(`${chat.getServletPath().REST_TODO_V2}client/web/items/list/${list}`, {
        memberId: user(),
        beforeTs: beforeTs ?? '',
        limit,
        skip,
        accessToken: chat.surroundings.getAccessToken(),
        typeName: type || undefined,
      })
    }),
    /** The user has seen all to-dos up to this time. */
    sendToDoReceipts: operation(async ({ latestReadTs = 0 }: { latestReadTs?: number }) => {
      const query = { token: chat.getToken(), userId: user() }
      await post(`${chat.getServletPath().USER_TODO}read/latest`, query, { latestReadTs })
    }),
    sendToDoReadedReceipts: operation(({ qz_id, appId, businessKey, tenantId, ...options }: ReadTodo) => {
      // Without all three ids there is no path to build, so nothing is sent and the result is
      // undefined. `tenantId` is not checked.
      if (!qz_id || !appId || !businessKey) return
      const item = path`client/items/${qz_id}/${appId}/${user()}/${businessKey}/read`
      const url = chat.getServletPath().REST_TODO_V2 + item
      // `options` holds what is left after the four ids are taken out. `tenantId` goes out twice,
      // beside the credentials and in the last argument.
      return post<Todo>(url, { ...credentials(options), tenantId }, undefined, { tenantId })
    }),
    /** Takes all of the user's to-dos off the list. */
    ignoreAllTodoMessage: operation((options: Credentials) =>
      post<Todo>(`${chat.getServletPath().REST_USER_TODO}item/mackAsIgnored`, credentials(options)),
    ),
  }
}

export type ReceiptsManager = ReturnType<typeof createReceiptsManager>
