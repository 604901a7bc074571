import { fieldsOf, fromJson } from '#common/json'
import { KWIMCache } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import { type Launched, launch } from '#web/base'
import { relayOf } from '#web/shared/forwarding/relay'
import { type Relay, blankRelay, readRelay, relayOfText, sourceText } from './relayRecords'
import RelayDialog from './RelayDialog.vue'

let dialog: Launched<{ given: Relay; startsAtTitle?: boolean }> | undefined

const show = (given: Relay, startsAtTitle = false) => {
  dialog?.close()
  dialog = launch(RelayDialog, { given, startsAtTitle })
}

function openOfMessage(message: IMMessage) {
  const known = relayOf(message)
  const groupId = message.opposite?.id ?? ''
  // it is a list of the group where it stands, whatever it says itself
  if (known) return show({ ...readRelay(known), groupId })
  const { customData } = fieldsOf(message.data.extend)
  // a list that cannot be read is not begun anew: the group has it
  if (typeof customData === 'string' && customData && !fromJson(customData)) return
  const relay = relayOfText(sourceText(message), groupId)
  const isBare = relay.title === blankRelay('').title && relay.solitaireList.length < 2
  show(relay, isBare)
}

/** Opens the list that a message holds, makes one of its text, or begins one for a group. */
export function openRelay(messageOrGroupId: { id: string } | string): void {
  if (typeof messageOrGroupId === 'string') return show(blankRelay(messageOrGroupId), true)
  const message = KWIMCache.getMessageManager().get(messageOrGroupId.id)
  if (message) openOfMessage(message)
}
