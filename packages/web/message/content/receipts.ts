import { $eventbus } from '#common/eventbus'
import { EVERYBODY } from '#common/ids'
import { lang } from '#common/language'
import { KWIMCache } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import { IMGroup } from '#im/cache/groups/group'
import { Toast, useCommonStore } from '#web/base'

/** Those whom a message mentions can say that they have got it. */

const offered = 14 * 24 * 60 * 60 * 1000

/** Older clients do not know the answers. */
const knowsReceipts = ({ data: { supply } }: IMMessage) => Number(supply?.version) > 0

export const showsReceipts = (message: IMMessage): boolean =>
  Boolean(message.data.atuser?.length) && (!message.received || knowsReceipts(message))

export function canAcknowledge(message: IMMessage): boolean {
  const { received, dateline, data } = message
  if (!received || !knowsReceipts(message) || KWIMCache.clock.now() - dateline > offered) return false
  const me = KWIMCache.chat.getUserID()
  return Boolean(data.atuser?.some(id => id === EVERYBODY || id === me))
}

/** Says so, or takes it back. Nobody answers to that, so it would be lost without a connection. */
export function acknowledge({ id, replyInfo, data, opposite }: IMMessage) {
  if (!useCommonStore().onLine) return void Toast(lang('网络环境差，请稍后再试。'))
  const me = KWIMCache.chat.getUserID()
  const group = opposite instanceof IMGroup ? opposite : undefined
  const answer = { id, from: me, to: opposite?.id ?? '' }
  if (replyInfo?.selfReply) return KWIMCache.getMessageManager().sendAtReply({ ...answer, reply: 'off' })
  KWIMCache.getMessageManager().sendAtReply({
    ...answer,
    reply: 'on',
    atType: data.atuser?.includes(me) ? 2 : 1,
    nickname: group?.nickName || me,
    tenantId: group?.ytenantId || group?.space?.tenantId,
  })
}

/** A click on the text shows who has answered. Links and selections keep their clicks. */
export function showAnswers(message: IMMessage, event: MouseEvent) {
  const isLink = event.target instanceof Element && event.target.closest('[data-href]')
  if (isLink || getSelection()?.isCollapsed === false) return
  if (message.replyInfo?.atMembers.length) $eventbus.$emit('showAtReplyRecord', message.id)
}
