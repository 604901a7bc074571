/*
 * Offers the actions for a run of messages with the same content. Forwarding and copying use the
 * first message, as one copy stands for the run; deleting and unfolding take them all. Outcomes
 * reach the rest of the page through bus events and toasts.
 */
import { $eventbus } from '#common/eventbus'
import { textOf } from '#common/json'
import { lang } from '#common/language'
import { pageActions } from '#common/pageActions'
import { askShell } from '#common/shell'
import { vuexBridge } from '#common/vuexBridge'
import { KWIMCache } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import { type MenuItem, Toast, confirm } from '#web/base'
import { tellRefusal } from '#web/shared/forwarding/forwardToast'
import { openMessageLink } from '../openMessageLink'
import { sendOn } from '../sendOn'

/** Sends one copy on, and leads to whoever got it alone. */
async function forward(message: IMMessage): Promise<void> {
  const targets = await pageActions.pickForwardTargets()
  // Each refusal is caught on its own, so one failing target does not stop the others. Promise.all
  // keeps the order, which lets isSent[index] belong to targets[index].
  const isSent = await Promise.all(targets.map(target => sendOn(message, target).catch(tellRefusal)))
  const reached = targets.filter((_target, index) => isSent[index])
  for (const target of reached) void pageActions.sendForwardNote(target).catch(() => {})
  const [only] = targets
  if (!only || !reached.length) return
  const { id, member_id: member, type = 'chat' } = only
  $eventbus.$emit('updateDigestList', {})
  // Counts the chosen targets, not the reached ones: with two chosen and one reached, the user
  // stays here.
  if (targets.length === 1) $eventbus.$emit('goToMessage', { id: id || member, type, stick: true })
}

async function copy(message: IMMessage): Promise<void> {
  // The toast waits for the shell, so a failed write is not reported as copied.
  await askShell('clipboard-writeText', { text: textOf(message.data.content) })
  Toast(lang('已复制到粘贴板'))
}

/** Takes the whole run away on all devices of the user. */
function remove(messages: readonly IMMessage[]): void {
  const packetIds = messages.map(({ id, sessionVersion }) => ({ packetId: id, version: sessionVersion }))
  confirm({
    title: lang('确认删除'),
    message: lang('消息将从你的所有设备上消失且不可恢复，但仍对会话内的其他人可见'),
    // Runs only once the user has confirmed. The chat is taken from the first message, so the run
    // must come from one conversation.
    success: () =>
      KWIMCache.getMessageManager().removeMessage({ chatId: messages[0]?.opposite?.id, packetIds }),
  })
}

/** What can be done with several messages that say the same. */
export function useAggregate(messages: () => readonly IMMessage[]) {
  // The run must not be empty. It is read anew on each call, so the actions follow a list that has
  // changed.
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
        ? [{ icon: 'icon-delete', label: lang('删除'), click: () => remove(messages()) }]
        : []),
    ],
    /** A link opens; any other click shows all that is folded here. What was selected stays selected. */
    onClick(event: MouseEvent) {
      // The click may land on an element inside the link, so the search goes upwards from it.
      const link = (event.target as Element).closest<HTMLElement>('[data-href]')
      if (link) {
        return openMessageLink(event, { target: link.dataset.href!, tenantId: vuexBridge.getTenantId() })
      }
      // A missing selection counts as none, and the records are shown. Marked text keeps them
      // closed, since the click may just have ended the marking.
      if (getSelection()?.isCollapsed !== false) $eventbus.$emit('showDetailRecord', [...messages()])
    },
  }
}
