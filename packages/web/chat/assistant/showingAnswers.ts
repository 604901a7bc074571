import { $eventbus } from '#common/eventbus'
import { fieldsOf, textOf } from '#common/json'
import { pageActions } from '#common/pageActions'
import { openApp } from './copilotCommands'

/** What the assistant's pages ask for when the user presses a name, the button that writes to somebody, or an application. */
export const showingAnswers = {
  showMember(person: unknown) {
    const { id, vltUserId } = fieldsOf(person)
    return pageActions.showNameCard({ id: textOf(id), vltUserId: textOf(vltUserId) })
  },
  openApp: async (app: unknown) => (await openApp(fieldsOf(app))) !== false,
  openChat: (person: unknown) =>
    $eventbus.$emit('goToMessage', { id: textOf(fieldsOf(person).id), type: 'chat' }),
}
