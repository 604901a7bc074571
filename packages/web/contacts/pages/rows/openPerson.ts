import { openConversation } from '#common/openConversation'
import { pageActions } from '#common/pageActions'
import type { Id } from '#http/requestParts'

export interface PersonShown {
  id?: Id
  vltUserId?: string
  /** The space in which the person was found. */
  qzId?: Id
}

/** Shows somebody's card, from which one can write to them. */
export const openPerson = ({ id = '', vltUserId = '', qzId = '' }: PersonShown) =>
  void pageActions
    .showNameCard({ id: String(id), vltUserId, qzId: String(qzId), callback: openConversation })
    .catch(() => {})
