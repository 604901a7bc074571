/*
 * Describes menu entries that suit messages in nearly any state. For each entry `when` decides
 * from the menu's subject whether it is offered, and `click` acts through the host component, the
 * event bus or `urge`.
 */
import { $eventbus } from '#common/eventbus'
import { fieldsOf } from '#common/json'
import { vuexBridge } from '#common/vuexBridge'
import { canUrgeMessage, isFailed } from '#im/cache'
import { MESSAGE_CONTENT_TYPE } from '#im/client'
import type { Entry } from './entry'
import * as is from './rules'
import { urge } from './urge'

const { AUDO } = MESSAGE_CONTENT_TYPE

export const copyItem: Entry = {
  label: '复制',
  icon: 'icon-talk_copy_nprmal',
  // A voice message has words to copy only when the menu was opened on its transcript, and a
  // sticker has none. A card must allow copying besides the message itself.
  when: subject => {
    const { message, card } = subject
    const hasWords = is.isOfType(message, AUDO) ? is.isTranscript(subject.context) : !is.isSticker(message)
    const isAllowed = is.isOpenTo(message, 'copy') && (!card || card.isAllowCopy)
    return hasWords && isAllowed && !isFailed(message)
  },
  click: ({ host, position }) => host.copy?.(position),
  report: 'im_copy',
}

/** Of nearly all messages. */
export const commonItems: Entry[] = [
  copyItem,
  {
    label: '加急',
    icon: 'icon-flash',
    // Not offered in the narrow view, whatever the message allows.
    when: ({ message, narrow }) => !narrow && canUrgeMessage(message),
    click: ({ message, entityType }) => urge(message, entityType),
    report: 'im_initAnUrgentMessage',
  },
  {
    label: '添加表情',
    icon: 'icon-add_face',
    when: ({ message }) => is.isTextOrPicture(message) && fieldsOf(message.data.content).isFavSticker,
    click: ({ host }) => host.addFavEmoji?.(),
  },
  {
    label: '使用默认浏览器打开',
    icon: 'icon-a-webbrowser',
    // The address itself is the condition, so a missing or empty one hides the entry.
    when: ({ context }) => context.openUrl,
    click: ({ host, context }) => host.openSystemBrowser?.(context.openUrl ?? ''),
  },
  {
    label: '阅读详情',
    icon: 'icon-read-detail',
    when: ({ message, narrow }) => !narrow && is.hasReaders(message),
    click: ({ message }) => $eventbus.$emit('showRecordHandler', message, 'normalMsg'),
  },
  {
    label: '转文字',
    icon: 'icon-add_talkback',
    // Offered for voice messages whose text is not yet shown, and only while the interface is in
    // Chinese, simplified or traditional.
    when: ({ message }) =>
      is.isOfType(message, AUDO) &&
      !fieldsOf(message.data.content).isShowText &&
      ['zh_CN', 'zh_TW'].includes(vuexBridge.getLanguage().alias ?? '') &&
      !isFailed(message),
    click: ({ host }) => host.transferText?.(),
  },
]
