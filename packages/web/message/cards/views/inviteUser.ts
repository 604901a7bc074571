/*
 * Adds the user a card's button names to the group the card stands in, once the checks pass and,
 * for cards `isOfMember` accepts, the user agrees. `oneAtATime` wraps `invite` under a key of
 * message and user, and `isInviting` looks up that key in `invited`, so both have to build it with
 * `invitationOf`.
 */
import type { Fields } from '#common/json'
import { lang } from '#common/language'
import { reportUsage } from '#common/shell'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'
import { addGroupMembers } from '#http/callbacks/groupMembers'
import { IMGroup } from '#im/cache/groups/group'
import type { IMMessage } from '#im/cache/messages/message'
import { DBManager } from '#im/database'
import { Toast, isAgreed, oneAtATime } from '#web/base'
import { placeOf } from '#web/shared/cards/addressValues'
import { isOfMember } from '#web/shared/senders'
import { isButtonDisabled } from '../runCardButton'

const usualLimit = 500

const invitationOf = (vltUserId: string, { id }: IMMessage) => `${id} ${vltUserId}`

const say = (text?: string) => void (text && Toast(text))

/** A card can say anything of whom its button is for. The directory knows his name. */
async function isWanted(vltUserId: string, message: IMMessage) {
  // Other cards pass without a question. Below, a failed lookup or a missing name shows a notice
  // and returns undefined, which `invite` takes as a no.
  if (!isOfMember(message)) return true
  const { tenantId = vuexBridge.getTenantId() } = placeOf(message)
  const reply = await serviceApi.contacts.getUserInfo({ tenantId, vltUserId })
  if (isError(reply)) return void say(reply.msg)
  const name = reply?.staffInfo?.name
  if (!name) return void say(lang('该用户不存在'))
  return isAgreed({ message: lang('把<%=name%>加入本群？', { name }) })
}

async function invite(vltUserId: string, button: Fields, message: IMMessage) {
  const { id, from, type } = message
  reportUsage({ dtxt: 'universal_message_invite_user' })
  if (isButtonDisabled(button) || type !== 'groupchat' || !(from instanceof IMGroup)) return
  // Counts the newcomer: without `maxUsers`, 499 members leave room for one, and 500 do not. A
  // limit of 0 also falls back to the usual one, and the notice then names no number.
  if (from.array.length + 1 > (from.maxUsers || usualLimit)) {
    return say(lang('成员人数以达到上限') + (from.maxUsers || ''))
  }
  if (!(await isWanted(vltUserId, message))) return
  // A failed read gives an empty list, so the invitation still goes out, with empty message
  // content.
  const [stored] = await DBManager.message.getMsgOriginContentByIds({ ids: [id] }).catch(() => [])
  const { token, sign } = vuexBridge.getLogonUser() ?? {}
  await addGroupMembers({
    token,
    sign,
    to: from.id,
    gid: from.gid,
    vltUserIdList: [vltUserId],
    qz_id: from.getSpaceId(),
    messageId: id,
    messageContent: stored?.content ?? '',
    success: ({ message }) => say(message),
    error: refusal => say(refusal?.message),
  })
}

/** Takes somebody whom a card recommends into the group. */
const [inviteUser, , invited] = oneAtATime(invite, (vltUserId, _, message) =>
  invitationOf(vltUserId, message),
)

export { inviteUser }

export const isInviting = (vltUserId: string, message: IMMessage): boolean =>
  invited.has(invitationOf(vltUserId, message))
