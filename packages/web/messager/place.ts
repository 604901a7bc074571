import { useRoute } from 'vue-router'
import { computed } from 'vue'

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
  msg?: unknown
  time?: number
}

/** The conversation that the address names; none with the id "0". */
export function useConversationPlace() {
  const route = useRoute()
  return computed(() => {
    const { id = '0', type = '0', status = '0' } = route.params as Record<string, string>
    return { id: id === '0' ? '' : id, type, status, query: route.query as unknown as ConversationQuery }
  })
}
