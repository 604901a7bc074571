/*
 * Supplies the menu and the click behaviour for a run of messages with the same text. Forwarding
 * and copying use the first message, as any of them would do, while deleting and showing details
 * take the whole run. The messages come through a getter, so an action sees the run as it is when
 * it is used, not as it was at setup.
 */
import { $eventbus } from '#common/eventbus'
import { textOf } from '#common/json'
import { lang } from '#common/language'
import { pageActions } from '#common/pageActions'
import { askShell } from '#common/shell'
import { vuexBridge } from '#common/vuexBridge'
import type { IMMessage } from '#im/cache/messages/message'
import { type MenuItem, Toast } from '#web/base'
import { tellRefusal } from '#web/shared/forwarding/forwardToast'
import { sentText } from '#web/shared/forwarding/sentText'
import { deleteMessages } from '../deleteMessages'
import { openMessageLink } from '../openMessageLink'
import { sendOn } from '../sendOn'

/** Sends one copy on, and leads to whoever got it alone. */
async function forward(message: IMMessage): Promise<void> {
  const targets = await pageActions.pickForwardTargets(sentText(message))
  // Each failure is caught for its own target, so one refusal does not stop the others. The
  // results keep the order of targets, which the filter by index relies on.
  const isSent = await Promise.all(targets.map(target => sendOn(message, target).catch(tellRefusal)))
  const reached = targets.filter((_target, index) => isSent[index])
  for (const target of reached) void pageActions.sendForwardNote(target).catch(() => {})
  const [only] = targets
  // Nothing picked or nobody reached: there is no list to refresh and no conversation to open.
  if (!only || !reached.length) return
  const { id, member_id: member, type = 'chat' } = only
  $eventbus.$emit('updateDigestList', {})
  // Counts what was picked, not what was reached: with two targets of which one failed, the user
  // stays where he is.
  if (targets.length === 1) $eventbus.$emit('goToMessage', { id: id || member, type, stick: true })
}

async function copy(message: IMMessage): Promise<void> {
  await askShell('clipboard-writeText', { text: textOf(message.data.content) })
  Toast(lang('已复制到粘贴板'))
}

/** What can be done with several messages that say the same. */
export function useAggregate(messages: () => readonly IMMessage[]) {
  // Relies on the run holding at least one message; an empty one would make menu fail on its type.
  const first = () => messages()[0]!
  const forwardItem = (): MenuItem => ({
    icon: 'icon-talk_forword_normal',
    label: lang('转发'),
    click: () => void forward(first()).catch(() => {}),
  })

  return {
    forwardItem,
    menu: (): MenuItem[] => [
      forwardItem(),
      { icon: 'icon-talk_copy_nprmal', label: lang('复制'), click: () => void copy(first()) },
      ...(first().type === 'chat'
        ? [
            {
              icon: 'icon-delete',
              label: lang('删除'),
              click: () => deleteMessages(first().opposite?.id, messages()),
            },
          ]
        : []),
    ],
    /** A link opens; any other click shows all that is folded here. What was selected stays selected. */
    onClick(event: MouseEvent) {
      const link = (event.target as Element).closest<HTMLElement>('[data-href]')
      if (link) {
        return openMessageLink(event, { target: link.dataset.href!, tenantId: vuexBridge.getTenantId() })
      }
      // Dragging to select text also ends in a click, and must not open the details. Without a
      // selection object the click counts as plain. The list is copied, so the receiver does not
      // hold the caller's array.
      if (getSelection()?.isCollapsed !== false) $eventbus.$emit('showDetailRecord', [...messages()])
    },
  }
}
