import { $eventbus } from '#common/eventbus'
import { pageActions } from '#common/pageActions'
import { type Id } from '#http/requestParts'

export interface PersonShown {
  id?: Id
  vltUserId?: string
  /** The space in which the person was found. */
  qzId?: Id
}

export const openConversation = ({ id, type }: { id: string; type: string }) =>
  void $eventbus.$emit('goToMessage', { id, type, stick: true })

/** Shows somebody's card, from which one can write to them. */
export const openPerson = ({ id = '', vltUserId = '', qzId = '' }: PersonShown) =>
  void pageActions
    .showNameCard({ id: String(id), vltUserId, qzId: String(qzId), callback: openConversation })
    .catch(() => {})
