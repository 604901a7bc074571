/*
 * Holds the items for taking back, saving, sharing, handling later, deleting and selecting a
 * message. Each entry pairs a condition on the message with an action, which is passed to the host
 * component, to the parent by emit, or to a helper such as handleLater. The order is that of the
 * menu, and 分享链接 depends on it. revokeItem and deleteItem are exported because other menus use
 * them alone.
 */
import { lang } from '#common/language'
import { KWIMCache, canDealLater, canForwardMessage, extendTypeOf, isBeingWritten } from '#im/cache'
import { MESSAGE_CONTENT_TYPE } from '#im/client'
import { confirm } from '#web/base'
import { deleteMessages } from '../deleteMessages'
import { pointAt } from '../pointed'
import type { Entry } from './entry'
import { handleLater } from './later'
import * as is from './rules'
import { saveToLibrary } from './saveToLibrary'
import type { MenuSubject } from './subject'

const { FILE, IMAGE, SMALLVIDEO, SINGLEGRAPHIC, MOREGRAPHIC } = MESSAGE_CONTENT_TYPE

export const revokeItem: Entry = {
  label: '撤回',
  icon: 'icon-talk_withdraw_normal',
  when: ({ message }) => message.isCanRevoked(),
  click({ message, emit }) {
    const revoke = () => emit('revokeMessage', message.id)
    // Only the answer 'owner' leads to a question, since then the message may be someone else's;
    // other answers that allow it take the message back at once.
    if (message.isCanRevoked() !== 'owner') return revoke()
    // The message is pointed at while the question is open; what pointAt returns is run on
    // closing.
    const closed = pointAt([message])
    confirm({ message: lang('撤回后，群成员均看不到此消息！'), success: revoke, closed })
  },
  report: 'im_withdraw',
}

const hasPicture = ({ message }: MenuSubject) =>
  !is.isClawMessage(message) && !is.isSticker(message) && is.isOfType(message, IMAGE, SMALLVIDEO)

export const deleteItem: Entry = {
  label: '删除',
  icon: 'icon-delete',
  when: ({ message }) => !is.isClawMessage(message) && message.isCanDelete(),
  // The chat is the other side if there is one, else the sender.
  click: ({ message }) => deleteMessages(message.opposite?.id || message.from?.id, [message]),
}

/** Not for messages in panels. */
export const ownItems: Entry[] = [
  {
    label: '转存文库',
    icon: 'icon-chat-file',
    // hasPicture rules out claw messages itself, so that test is repeated for files only.
    when: subject =>
      hasPicture(subject) || (is.isOfType(subject.message, FILE) && !is.isClawMessage(subject.message)),
    click: ({ message, entityType }) => saveToLibrary(message, entityType),
  },
  { label: '下载', icon: 'icon-download_pic', when: hasPicture, click: ({ host }) => host.download?.() },
  { label: '另存为', icon: 'icon-add_save', when: hasPicture, click: ({ host }) => host.saveAs?.() },
  revokeItem,
  {
    label: '分享链接',
    icon: '',
    // For articles this wipes what was collected before it, from the other tables as well. Entries
    // further down are still asked, so 删除 can follow it.
    when: ({ message }) => is.isOfType(message, SINGLEGRAPHIC, MOREGRAPHIC),
    click: ({ host, context }) => host.sharePubAccountMessage?.(context),
    replaces: true,
  },
  {
    // Worked out when the menu is built, whereas handleLater looks the event up again on the
    // click.
    label: ({ message }) =>
      KWIMCache.getMessageManager().getLaterEvent(message.id) ? '设已处理' : '稍后处理',
    icon: 'icon-talk_later_normal',
    when: ({ message }) => !is.isClawMessage(message) && canDealLater(message),
    click: ({ message }) => handleLater(message),
    report: 'im_processLater',
  },
  deleteItem,
  {
    label: '多选',
    icon: 'icon-talk_more_normal',
    when({ message, card }) {
      const isClawCard =
        is.isClawMessage(message) &&
        card?.isAllowForward &&
        is.isText(message) &&
        extendTypeOf(message) === 'universalMessage'
      // The brackets make 'tick' count for both ways in: messages that can be forwarded, and claw
      // cards that allow it and are fully written.
      return (
        (canForwardMessage(message) || (isClawCard && !isBeingWritten(message))) &&
        is.isOpenTo(message, 'tick')
      )
    },
    click: ({ message, emit }) => emit('onShowMoreOprChanged', true, message.id),
    report: 'im_multiChoice',
  },
]
