/*
 * Opens a dialog for picking up to three people and sends each one's card to the given
 * conversation as a text message. The dialog calls back with the picks, which are normalised and
 * then sent one by one.
 */
import { lang } from '#common/language'
import { pageActions } from '#common/pageActions'
import { KWIMCache } from '#im/cache'
import type { ChatType } from '#im/client'
import { Toast } from '#web/base'
import { contactCard } from '#web/shared/contactCard'
import {
  type PickerResult,
  type SelectedTarget,
  normalizeSelectedMembers,
  splitNoCommonTenantMembers,
} from '#web/shared/forwarding/targets'
import { onSent } from '../sending/deliver'

interface Place {
  id: string
  type: string
}

/** Other clients know the mark by this very name. */
const cardOf = ({ member_id, id, name = '', avatar = '' }: SelectedTarget) => ({
  ...contactCard({ id: member_id || id || '', name, avatar }),
  forbid_forwaed: false,
})

function sendCard({ id, type }: Place, person: SelectedTarget) {
  // The text is the person's name, or empty without one; the card itself travels in `extend`.
  KWIMCache.getMessageManager().sendTextMessage({
    id,
    type: type as ChatType,
    content: person.name ?? '',
    extend: cardOf(person),
    success: () => onSent(id),
  })
}

/** Lets the user pick people, and sends their cards. */
export async function sendContactCards(place: Place) {
  await pageActions.openWebDialog({
    resourceType: 'selectMembers',
    meta: {
      crossTenant: 1,
      tabKeys: ['deptMember', 'member', 'groupMember'],
      maxSelectCount: 3,
      headTitle: lang('选择成员'),
      onConfirm(picked: PickerResult) {
        // This only warns: the people concerned are not taken out of the picks.
        if (splitNoCommonTenantMembers(picked).length) {
          Toast(lang('因安全限制，部分用户可能无法接收到消息'))
        }
        // Somebody with neither id would give a card that points to nobody.
        const people = normalizeSelectedMembers(picked).filter(({ member_id, id }) => member_id || id)
        for (const person of people) sendCard(place, person)
      },
    },
  })
}
