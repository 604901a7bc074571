/*
 * Builds the quick bar and the context menu of a message from tables of entries. Each entry tests
 * the subject and, if it fits, is turned into a menu item bound to that subject. The entry
 * functions at the end choose which tables apply, by send state, width, ban and source, and the
 * order of the tables is the order on screen. Actions go out through the event bus, the page
 * actions, the message manager, the host component or the emit function of the subject.
 */
import { buildCollectionPayload } from '#common/collectionPayload'
import { MESSAGE_EXTEND_TYPE } from '#common/constants'
import { $eventbus } from '#common/eventbus'
import { fieldsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { pageFlags } from '#common/pageFlags'
import { vuexBridge } from '#common/vuexBridge'
import { KWIMCache, canDealLater, canForwardMessage, canUrgeMessage, extendTypeOf } from '#im/cache'
import { MESSAGE_CONTENT_TYPE } from '#im/client'
import { type MenuItem, confirm } from '#web/base'
import { retryMessage } from '../retryMessage'
import { isBanned, isOpenRelay } from '../row/rowRules'
import { collect } from './collect'
import { forward } from './forward'
import { handleLater } from './later'
import * as is from './rules'
import { saveToLibrary } from './saveToLibrary'
import { type MenuSubject, reportUBA } from './subject'
import { urge } from './urge'

const { FILE, IMAGE, SMALLVIDEO, AUDO, MERGEFORWARD, SINGLEGRAPHIC, MOREGRAPHIC } = MESSAGE_CONTENT_TYPE

/**
 * Both functions get the same subject: `when` runs while the menu is built, `click` only once the
 * item is chosen. Only the truthiness of `when` counts.
 */
interface Entry {
  label: string | ((subject: MenuSubject) => string)
  icon: string
  when: (subject: MenuSubject) => unknown
  click: (subject: MenuSubject) => unknown
  /** For the usage statistics. */
  report?: string
  /** Takes the place of everything above it. */
  replaces?: boolean
}

const isTranscript = ({ context }: MenuSubject) => context.part === 'voiceBottom'

/**
 * A card's own permission is enough; without it the general rule for messages decides.
 */
const canForward = (subject: MenuSubject) =>
  subject.card?.isAllowForward || canForwardMessage(subject.message)

const forwardItem: Entry = {
  label: '转发',
  icon: 'icon-talk_forword_normal',
  // Left out when the bar already offers it. A transcript can be forwarded even where the message
  // itself may not be.
  when: subject => !subject.context.containForword && (canForward(subject) || isTranscript(subject)),
  click: ({ message, entityType }) => forward(message, entityType),
}

/**
 * Kinds are listed in one string, parted by spaces, as `isKind` takes them.
 */
const unanswered =
  'applyFileMessage cardMessage shareMessage liveMessage lightAppMessage businessMessage sceneCardMessage tencentMeeting'

const replyItem: Entry = {
  label: '回复',
  icon: 'icon-talk_reply',
  // Beyond text and pictures only files can be answered. A card must allow it explicitly, while a
  // message without a card needs no permission.
  when: ({ message, context, card }) =>
    is.isTextOrPicture(message) || is.isOfType(message, FILE)
      ? !is.isKind(message, unanswered) && !context.containReply && (!card || card.isAllowReply)
      : false,
  click({ message }) {
    $eventbus.$emit('replyMessage', message)
    $eventbus.$emit('replyMessageContent', message)
  },
  report: 'im_reply',
}

/** Of messages that have arrived. */
const deliveredItems: Entry[] = [
  forwardItem,
  {
    label: '收藏',
    icon: 'icon-talk_collect_normal',
    // The payload is built here only to learn whether there is one; a message that yields none
    // gets no item.
    when: ({ message, card }) =>
      !card &&
      !is.isRobots(message) &&
      !is.isPrivate(message) &&
      !is.isKind(message, 'businessMessage liveMessage sceneCardMessage tencentMeeting') &&
      buildCollectionPayload(message),
    click: ({ message }) => collect(message),
    report: 'im_collection',
  },
  replyItem,
]

const revokeItem: Entry = {
  label: '撤回',
  icon: 'icon-talk_withdraw_normal',
  when: ({ message }) => message.isCanRevoked(),
  click({ message, emit }) {
    const revoke = () => emit('revokeMessage', message.id)
    // The result is more than a yes or no: 'owner' asks for confirmation first, any other value
    // revokes at once.
    if (message.isCanRevoked() !== 'owner') return revoke()
    confirm({ message: lang('撤回后，群成员均看不到此消息！'), success: revoke })
  },
  report: 'im_withdraw',
}

const copyItem: Entry = {
  label: '复制',
  icon: 'icon-talk_copy_nprmal',
  when: subject => {
    const { message, card } = subject
    // A voice message has words to copy only when the click was on its transcript, not on the
    // sound itself.
    const hasWords =
      (is.isTextOrPicture(message) && !is.isSticker(message)) ||
      (is.isOfType(message, AUDO) && isTranscript(subject))
    const uncopied =
      'applyFileMessage cardMessage shareMessage lightAppMessage businessMessage sceneCardMessage'
    return hasWords && !is.isKind(message, uncopied) && (!card || card.isAllowCopy) && !is.isFailed(message)
  },
  // The position goes along so that the host can tell what was clicked. A host without this method
  // does nothing, as with the other optional calls on it.
  click: ({ host, position }) => host.copy?.(position),
  report: 'im_copy',
}

/**
 * These are offered whatever the send state, in narrow places as well. An entry that makes no
 * sense for a failed message has to test for that itself, as copying does.
 */
const commonItems: Entry[] = [
  copyItem,
  {
    label: '加急',
    icon: 'icon-flash',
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
    // Offered while the transcript is not shown yet, and only if the interface language is one of
    // the two Chinese ones.
    when: ({ message }) =>
      is.isOfType(message, AUDO) &&
      !fieldsOf(message.data.content).isShowText &&
      ['zh_CN', 'zh_TW'].includes(vuexBridge.getLanguage().alias ?? '') &&
      !is.isFailed(message),
    click: ({ host }) => host.transferText?.(),
  },
]

const isUsable = ({ message }: MenuSubject) =>
  !is.isFailed(message) && !is.isKind(message, is.cardKinds) && !is.isSticker(message)

/** Make something else of the message. */
const transferItems: Entry[] = [
  {
    label: '转任务',
    icon: 'icon-talk_todo_normal',
    when: subject =>
      is.isTextOrPicture(subject.message) && isUsable(subject) && vuexBridge.getLogonUserSettings().xtbg,
    click({ message: { id, from } }) {
      // Not every sender carries a space, so the field is tested for before it is read; without
      // one, qzId stays undefined.
      const qzId = from && 'space' in from ? from.space?.id : undefined
      return pageActions.messageToTask({ selectedMsgIds: [id], qzId })
    },
    report: 'im_transferTask',
  },
  {
    label: '转JIRA',
    icon: 'icon-jira-r',
    when: subject =>
      pageFlags.isJiraSearchEnabled &&
      (is.isTextOrPicture(subject.message) || is.isOfType(subject.message, SMALLVIDEO)) &&
      isUsable(subject),
    click: ({ message }) => pageActions.messagesToJiraTask({ messages: [message], message }),
  },
  {
    label: '转日程',
    icon: 'icon-talk_date_normal',
    when: ({ message }) =>
      is.isText(message) &&
      !is.isFailed(message) &&
      vuexBridge.getLogonUserSettings().xtbg &&
      is.isPlain(
        message,
        'cardMessage shareMessage liveMessage lightAppMessage businessMessage sceneCardMessage',
      ),
    click: ({ message }) => pageActions.openCreateSchedule({ title: textOf(message.data.content) }),
    report: 'im_transferSchedule',
  },
  {
    // Worded by the clock at the moment the menu is built: a relay that is still open is joined,
    // other texts are turned into one.
    label: ({ message }) => (isOpenRelay(message, KWIMCache.clock.now()) ? '接龙' : '转接龙'),
    icon: 'icon-talk_relay_normal',
    when: ({ message, narrow }) =>
      message.type === 'groupchat' &&
      is.isText(message) &&
      !narrow &&
      !is.isFailed(message) &&
      !location.hash.includes('collection') &&
      (fieldsOf(message.data.extend).customData || !message.data.extend || !is.isRobots(message)) &&
      is.isPlain(message, 'cardMessage lightAppMessage businessMessage shareMessage sceneCardMessage'),
    click: ({ message }) => $eventbus.$emit('openSolitaireDialog', message),
    report: 'im_transferDragon',
  },
]

/**
 * Counts small videos as well as images, so downloading and saving apply to both.
 */
const hasPicture = ({ message }: MenuSubject) =>
  !is.isClawMessage(message) && !is.isSticker(message) && is.isOfType(message, IMAGE, SMALLVIDEO)

const deleteItem: Entry = {
  label: '删除',
  icon: 'icon-delete',
  when: ({ message }) => !is.isClawMessage(message) && message.isCanDelete(),
  // The chat is the opposite side; if that has no id, the sender's id is used. Nothing is removed
  // before the user confirms.
  click: ({ message: { id, sessionVersion, opposite, from } }) =>
    confirm({
      title: lang('确认删除'),
      message: lang('消息将从你的所有设备上消失且不可恢复，但仍对会话内的其他人可见'),
      success: () =>
        KWIMCache.getMessageManager().removeMessage({
          chatId: opposite?.id || from?.id,
          packetIds: [{ packetId: id, version: sessionVersion }],
        }),
    }),
}

/** Not for messages in panels. */
const ownItems: Entry[] = [
  {
    label: '转存文库',
    icon: 'icon-chat-file',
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
    // Because it replaces, the items gathered above it vanish, copying and forwarding included.
    // Entries below it, such as deleting, are still added.
    when: ({ message }) => is.isOfType(message, SINGLEGRAPHIC, MOREGRAPHIC),
    click: ({ host, context }) => host.sharePubAccountMessage?.(context),
    replaces: true,
  },
  {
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
    // Merged records, live messages and meetings are kept out even if they may be forwarded. The
    // second way in is for universal text cards of claw messages whose card allows forwarding.
    when({ message, card }) {
      const isClawCard =
        is.isClawMessage(message) &&
        card?.isAllowForward &&
        is.isText(message) &&
        is.isKind(message, 'universalMessage')
      const isSingle = is.isOfType(message, MERGEFORWARD) || is.isKind(message, 'liveMessage tencentMeeting')
      return (canForwardMessage(message) || isClawCard) && !isSingle
    },
    click: ({ message, emit }) => emit('onShowMoreOprChanged', true, message.id),
    report: 'im_multiChoice',
  },
]

const failedItems: Entry[] = [
  {
    label: '重新上传',
    icon: 'icon-reupload_normal',
    when: ({ message }) => message.sendState === 'uploadError',
    click: ({ message }) => retryMessage(message),
  },
  {
    label: '重新发送',
    icon: 'icon-resend',
    when: ({ message }) => message.sendState === 'sendError',
    click: ({ message }) => retryMessage(message),
  },
  {
    label: '删除',
    icon: 'icon-add_delte',
    // Drops the message from the cache without asking, unlike the deletion of delivered messages.
    // The two never share a menu, since `ownItems` is left out for failed ones.
    when: () => true,
    click: ({ message }) => KWIMCache.getMessageManager().removeCache(message.id),
  },
]

/**
 * The label is translated once, here, and also names the item in the log.
 */
function itemOf({ label: given, icon, click, report }: Entry, subject: MenuSubject): MenuItem {
  const label = lang(typeof given === 'string' ? given : given(subject))
  return {
    label,
    icon,
    type: 'normal',
    click() {
      if (report) reportUBA(report)
      // A click may return a promise or nothing; wrapping treats both alike, and a rejection ends
      // as a warning in the log.
      Promise.resolve(click(subject)).catch((error: unknown) =>
        logger.warn({ message: '消息操作失败', extra: { label, error } }),
      )
    },
  }
}

/** A line between groups of items. */
const separator = 'separator'

/**
 * A separator is dropped when nothing precedes it or nothing follows. Copy, separator, task keeps
 * all three; copy, separator alone leaves just copy. A replacing entry discards separators
 * gathered so far too.
 */
function itemsOf(entries: (Entry | typeof separator)[], subject: MenuSubject): MenuItem[] {
  let items: MenuItem[] = []
  for (const entry of entries) {
    if (entry === separator) {
      if (items.length) items.push({ type: separator })
    } else if (entry.when(subject)) {
      if (entry.replaces) items = []
      items.push(itemOf(entry, subject))
    }
  }
  return items.at(-1)?.type === separator ? items.slice(0, -1) : items
}

const silentKinds =
  'honourMessage honourPublicMessage honourRainMessage honourShareMessage sceneCardMessage businessMessage lightAppMessage'

/** The bar beside the bubble. */
export function quickItems(subject: MenuSubject): MenuItem[] {
  const { message, narrow } = subject
  const kind = extendTypeOf(message)
  // No kind at all counts as known. A kind missing from the constants gets no bar.
  const isKnown = !kind || (Object.values(MESSAGE_EXTEND_TYPE) as string[]).includes(kind)
  if (narrow || isBanned(message) || !isKnown || is.isKind(message, silentKinds)) return []
  return is.isDelivered(message) ? itemsOf([replyItem, forwardItem], subject) : []
}

/** The menu of a right click. */
export function contextItems(subject: MenuSubject): MenuItem[] {
  const { message, narrow, sourceType } = subject
  const isOpen = !narrow && !isBanned(message)
  // For this source the menu shrinks to forwarding, plus revoking outside public accounts. Narrow
  // or banned messages skip this branch and go on below.
  if (isOpen && sourceType === 1) {
    return itemsOf(message.type === 'pubaccount' ? [forwardItem] : [forwardItem, revokeItem], subject)
  }
  // Copying is the sole item here, and its usual conditions are not asked. The click passes no
  // position, so the host is not told where it happened.
  if (message.data.visibles?.length && message.isVisible) {
    return [itemOf({ ...copyItem, click: ({ host }) => host.copy?.() }, subject)]
  }
  const isFailed = is.isFailed(message)
  // A message still on its way is neither failed nor delivered and gets no first group.
  const first = isFailed ? failedItems : is.isDelivered(message) ? deliveredItems : []
  const last = narrow || isFailed ? [] : ownItems
  // Banned or narrow messages lose the first group but keep the common and transfer items, each by
  // its own test. Own items stay for a banned message unless it is narrow or failed.
  return itemsOf([...(isOpen ? first : []), ...commonItems, separator, ...transferItems, ...last], subject)
}

/**
 * Empty when the message may not be deleted, since the entry's own test still applies.
 */
export const deleteItems = (subject: MenuSubject) => itemsOf([deleteItem], subject)
