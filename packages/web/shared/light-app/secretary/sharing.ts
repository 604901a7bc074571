import { $eventbus } from '#common/eventbus'
import type { MemberPickerResult } from '#common/hostedPages'
import { type Fields, textOf } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { KWIMCache } from '#im/cache'
import { type ChatType, MESSAGE_CONTENT_TYPE, ask } from '#im/client'
import { Toast, useUserStore } from '#web/base'
import { filterExecutiveMembers } from '../../forwarding/executiveMode'
import { tellReached } from '../../forwarding/forwardToast'
import {
  type SelectedTarget,
  normalizeSelectedMembers,
  splitNoCommonTenantMembers,
} from '../../forwarding/targets'

async function forward(target: SelectedTarget, { content, customData }: Fields) {
  const to = target.id || target.member_id || ''
  const type = (target.type || 'chat') as ChatType
  const messages = KWIMCache.getMessageManager()
  await ask(messages.forwardSecretaryMessage, {
    id: crypto.randomUUID(),
    to,
    type,
    contentType: MESSAGE_CONTENT_TYPE.UNIVERSAL,
    content: textOf(content) || '发了一条消息',
    atuser: [],
    extend: { extend_type: 'universalMessage', customData },
  })
  const { messageText } = target
  if (messageText) {
    messages.sendTextMessage({ to, type, content: messageText, spaceId: useUserStore().userInfo.qz_id })
  }
  $eventbus.$emit('updateDigestList', { id: to, type, stick: true })
}

/** Tells who got it, though others may not have. */
async function forwardToAll(targets: SelectedTarget[], card: Fields) {
  const outcomes = await Promise.allSettled(targets.map(target => forward(target, card)))
  const reached = targets.filter((_, index) => outcomes[index]?.status === 'fulfilled')
  if (reached.length < targets.length) {
    logger.warn({ message: '部分转发失败', extra: { failed: targets.length - reached.length } })
  }
  if (reached.length) await tellReached(reached)
}

function onConfirm(result: MemberPickerResult, card: Fields) {
  if (splitNoCommonTenantMembers(result).length) {
    Toast({ message: lang('因安全限制，部分用户可能无法接收到消息') })
  }
  filterExecutiveMembers(normalizeSelectedMembers(result), targets => void forwardToAll(targets, card))
}

/** Lets the user send a card of the assistant's on. */
export function shareAgentMessage(card: Fields): void {
  const meta = {
    crossTenant: 1,
    tabKeys: ['recentChat', 'deptMember', 'group', 'collaborationGroup'],
    maxSelectCount: 10,
    headTitle: lang('选择成员'),
    onConfirm: (result: MemberPickerResult) => onConfirm(result, card),
  } as const
  pageActions
    .openWebDialog({
      resourceType: 'selectMembers',
      showMessage: true,
      meta: { ...meta, tabKeys: [...meta.tabKeys] },
    })
    .catch(() => {})
}
