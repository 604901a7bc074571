/*
 * Opens a context menu with a single entry that hands the sender of a message to whoever listens
 * for atSomeBody.
 */
import { $eventbus } from '#common/eventbus'
import { lang } from '#common/language'
import { askShell } from '#common/shell'
import type { IMMessage } from '#im/cache/messages/message'
import { showContextMenu } from '#web/base'
import { mayMention } from '../mayMention'
import type { ReplyRobot } from '../writing/records'
import { isBanned } from './rowRules'

/** Offers to mention the sender. */
export async function openMentionMenu(
  event: MouseEvent,
  message: IMMessage,
  nickName = '',
  replyRobots: readonly ReplyRobot[] = [],
) {
  const sender = message.fromRoster
  const answering = replyRobots.map(({ robotUserId }) => robotUserId)
  // The shell is asked last, so a message that fails the other checks costs no call.
  if (!sender || !mayMention(sender.id, answering) || isBanned(message) || !(await askShell('win-isFocused')))
    return
  // 李四 with the nickname 小李 gives 李四_小李; an empty nickname is filtered out and leaves no
  // underscore.
  const name = [sender.name || lang('他'), nickName].filter(Boolean).join('_')
  showContextMenu(event, {
    menuTemplate: [{ label: `@${name}`, click: () => $eventbus.$emit('atSomeBody', sender, nickName) }],
  })
}
