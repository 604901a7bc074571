import { $eventbus } from '#common/eventbus'
import { fieldsOf, textOf } from '#common/json'
import { openAddress } from '#common/openAddress'
import { pageActions } from '#common/pageActions'
import { isServiceAddress } from '#http/domains'
import { buildSsoUrl } from '#http/ssoUrl'
import { openApp } from './copilotCommands'

/** What the assistant's pages ask for when the user presses a name, the button that writes to somebody, an application or a link. */
export const showingAnswers = {
  showMember(person: unknown) {
    const { id, vltUserId } = fieldsOf(person)
    return pageActions.showNameCard({ id: textOf(id), vltUserId: textOf(vltUserId) })
  },
  /** Pages of the service know the user there, as they do from a message. */
  async openUrl(data: unknown) {
    const url = openAddress(textOf(fieldsOf(fieldsOf(data).openUrlData).url))
    if (url) await pageActions.openLink({ url: await buildSsoUrl({ url }) })
  },
  openApp: async (app: unknown) => (await openApp(fieldsOf(app))) !== false,
  /** Its page looks into its own storage for what a talk has gathered, and only a tab of the client can put it there. */
  async openBill(bill: unknown) {
    const { url, values } = fieldsOf(bill)
    const address = openAddress(textOf(url))
    if (!address || !isServiceAddress(address)) return
    const storage = { origin: new URL(address).origin, local: fieldsOf(values) }
    const signed = await buildSsoUrl({ url: address })
    await pageActions.openLink({ url: signed, use: 'internalBrowser', customArgs: { storage } })
  },
  openChat: (person: unknown) =>
    $eventbus.$emit('goToMessage', { id: textOf(fieldsOf(person).id), type: 'chat' }),
}
