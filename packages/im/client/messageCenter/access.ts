import type { IMRequestOptions, KWIMChat } from '../types'

/** What the user is known by to the message centre. Without either, the IM token stands for both. */
export interface Credentials {
  accessToken?: string
  sessionId?: string
}

/** The message centre has a place in every data centre, and knows the user by more than the IM token. */
export function messageCenter(chat: KWIMChat) {
  const { httpIM } = chat.surroundings

  function credentials({ accessToken, sessionId }: Credentials): Record<string, string> {
    if (accessToken) return { accessToken }
    if (sessionId) return { sessionId }
    return { token: chat.getToken(), userId: chat.getUserID() }
  }

  const option = { multiple: true }

  return {
    credentials,
    get: <Answer>(url: string, params: object) => httpIM.get<Answer>(url, { params: { ...params }, option }),
    post: <Answer>(url: string, params: object, body?: unknown, headers?: IMRequestOptions['headers']) =>
      httpIM.post<Answer>(url, body, { params: { ...params }, headers, option }),
  }
}
