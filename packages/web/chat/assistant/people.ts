import { $eventbus } from '#common/eventbus'
import { fieldsOf, textOf } from '#common/json'
import { pageActions } from '#common/pageActions'

/** What the assistant's pages ask for when the user presses somebody's name, or the button that writes to him. */
export const peopleAnswers = {
  showMember(person: unknown) {
    const { id, vltUserId } = fieldsOf(person)
    return pageActions.showNameCard({ id: textOf(id), vltUserId: textOf(vltUserId) })
  },
  openChat: (person: unknown) =>
    $eventbus.$emit('goToMessage', { id: textOf(fieldsOf(person).id), type: 'chat' }),
}
