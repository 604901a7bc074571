import type { LocationQueryRaw, RouteLocationNormalized } from 'vue-router'
import { ServiceCode } from '#common/constants'

/** What a link to a conversation may bring along. */
export interface ConversationQuery {
  serviceCode?: string
  /** The row that the list scrolls to. */
  position?: { id: string; type: string }
  /** Opens at this message. */
  messageId?: string
  sessionVersion?: string | number
  /** For the apps of a group. */
  appMeta?: Record<string, unknown>
  /** For the field of an assistant. */
  msg?: unknown
  /** What the user himself asks it. */
  question?: string
  time?: number
}

/** A conversation in the address. Its id is "0" when none is open. */
export interface ConversationPlace {
  id: string
  type: string
  status: string
  query: ConversationQuery
}

export const noPlace: ConversationPlace = { id: '0', type: '0', status: '0', query: {} }

export const isInMessages = ({ name }: Pick<RouteLocationNormalized, 'name'>) => name === 'IM'

export function placeOf({
  params,
  query,
}: Pick<RouteLocationNormalized, 'params' | 'query'>): ConversationPlace {
  const { id = '', type = '', status = '' } = params as Record<string, string>
  return { id, type, status, query: { ...query } as ConversationQuery }
}

export const conversationRoute = (
  { id, type, status }: Pick<ConversationPlace, 'id' | 'type'> & { status?: string },
  query: LocationQueryRaw = { serviceCode: ServiceCode.IM },
) => ({ name: 'IM', params: { id, type, status: status || '0' }, query })

export const closedRoute = () => conversationRoute(noPlace, {})
