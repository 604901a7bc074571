import { imService } from '../requests/imService'
import { operation, tellWholeError } from '../requests/operation'
import type { KWIMChat } from '../types'

/** A line of a list that the members of a group fill in turn. */
export interface RelayRow {
  id: string
  /** The node of its author. */
  creator: string
  content: string
}

interface RelayAddress {
  groupId: string
  solitaireId: string
}

export interface NewRelay extends RelayAddress {
  title: string
  description: string
  example?: string
  solitaireList: RelayRow[]
}

export interface RelayChanges extends RelayAddress {
  addList: RelayRow[]
  updateList: RelayRow[]
  /** Ids of rows. */
  removeList: string[]
}

/** The service keeps the lists. Whoever changes one lets it send the new state to the group. */
export function relays(chat: KWIMChat) {
  const { http, own, withToken } = imService(chat)
  return {
    loadSolitaire: operation(({ groupId, solitaireId }: RelayAddress) =>
      http
        .get<{ data?: unknown } | undefined>(own`group/solitaire`, withToken({ groupId, solitaireId }))
        .then(answer => answer?.data, tellWholeError),
    ),
    createSolitaire: operation((relay: NewRelay) => http.post<unknown>(own`group/solitaire`, relay)),
    submitSolitaireRows: operation((changes: RelayChanges) =>
      http.post<unknown>(own`group/solitaire/rows`, changes),
    ),
  }
}
