/*
 * Builds what a conversation's row says: its name, a one-line preview and a longer title.
 * digestText tries special states first (a message taken back, one without content to show, one
 * only some may read, news of folded groups) and falls through to tag, sender and body. Names and
 * previews leave as markup and are escaped here or by messageTextToHtml, while digestTitle returns
 * text that is not turned into markup. The shared helpers read the records through follow, so that
 * a row can change along with them.
 */
import { fieldsOf, readFields, textOf } from '#common/json'
import { lang } from '#common/language'
import { escapeHtml, htmlEscape } from '#common/text'
import { vuexBridge } from '#common/vuexBridge'
import { type Digest, KWIMCache, onlySomeToRead } from '#im/cache'
import { IMDigest } from '#im/cache/digests/digest'
import { GROUP_ASSISTANT, IMFoldDigest, foldIdOf } from '#im/cache/digests/foldDigest'
import { IMGroup } from '#im/cache/groups/group'
import { IMMessage } from '#im/cache/messages/message'
import { CHAT_TYPE, MESSAGE_CONTENT_TYPE } from '#im/client'
import { follow, langFilter, messageTextToHtml } from '#web/base'

export const groupAssistantId = foldIdOf(GROUP_ASSISTANT)
export const subscriptionsId = foldIdOf('订阅号')

/** The client itself has named these. */
const namedByClient = new Set([groupAssistantId, subscriptionsId, 'notify_vmail', 'spaceassistant'])

/**
 * A fold's own name wins over that of its source; a group without a name is called by its joint
 * name. Translation comes before escaping, because lang looks up the raw words.
 */
export function groupName(entry: Digest): string {
  const from = follow(entry.from)
  const name = (entry instanceof IMFoldDigest && entry.name) || from?.name
  const shown = name || (from instanceof IMGroup ? from.getJointName() : '')
  return escapeHtml(namedByClient.has(entry.id) ? lang(shown) : shown)
}

/** The line of a row: a red tag in brackets, then markup. */
export interface PreviewLine {
  tag?: string
  isUrgent?: boolean
  markup: string
}

const extendOf = ({ data }: IMMessage) => fieldsOf(data.extend)

/** Somebody wants to edit a document together. */
const applying = ({ type, digest }: Digest) =>
  type === CHAT_TYPE.GROUP_CHAT
    ? `@${digest} ${lang('我申请该文档在线编辑权限')}`
    : lang('我向你发送了一条“在线编辑”权限申请')

/** The text as the service has translated it, else as it came. */
function plainDigest({ digest }: Digest, message?: IMMessage): string {
  // A message that is not visible must not show its translation. An empty translation falls back
  // to the digest, and an empty digest to the content of the message.
  const texts = message?.isVisible ? message.i18n?.data : undefined
  const translated = texts?.[vuexBridge.getLanguage().alias ?? '']?.digest
  return langFilter(translated || digest || textOf(message?.data.content))
}

const meeting = (_: Digest, { data }: IMMessage) =>
  `[${lang('链接')}]${textOf(readFields(data.extend?.customData).senderName)}${lang('邀请您参加视频会议')}`

type Line = (entry: Digest, message: IMMessage) => string

/** What people do to a group's assistant, by the kind of the prompt. */
const prompts: Record<string, string> = {
  AddIntelligentAssistant: '该群已升级为超级群，体验AI 超级群助理帮您高效工作',
  deleteIntelligentAssistant: '该群超级群已取消，为您自动移除 AI 超级群助理',
}

/** By the kind of the record that comes with a text. */
const lines: Record<string, Line> = {
  applyFileMessage: applying,
  businessTemplateMessage: () => `[${lang('链接')}]${lang('通知消息')}`,
  liveMessage: meeting,
  tencentMeeting: meeting,
}

/**
 * The name comes from message data, so the lookup accepts own keys only: "toString" finds nothing
 * instead of an inherited function.
 */
const own = <Value>(table: Record<string, Value>, name: unknown): Value | undefined =>
  Object.hasOwn(table, textOf(name)) ? table[textOf(name)] : undefined

/** A row shows one line of it. */
const longest = 200

/**
 * A known prompt decides first, then the kind of record, then the plain text. The table lines
 * return raw text that may hold a sender's name, hence the escaping.
 */
function bodyOf(entry: Digest, message?: IMMessage): string {
  if (message) {
    const { extend_type: kind, customData } = extendOf(message)
    const prompt = own(prompts, readFields(customData).prompt_type)
    if (prompt) return lang(prompt)
    const line = own(lines, kind)
    if (line) return htmlEscape(line(entry, message))
  }
  // Cut while it is still plain text: cutting the finished markup could split a tag or an entity.
  // Of 250 characters the first 200 are converted.
  return messageTextToHtml(plainDigest(entry, message).slice(0, longest))
}

/** Groups name who wrote, folds the conversation. */
function getSender(entry: Digest, message?: IMMessage): string {
  if (entry instanceof IMFoldDigest) {
    const name = follow(entry.recent?.from)?.name
    return name ? `[${name}]` : ''
  }
  if (!(entry instanceof IMDigest) || entry.type !== CHAT_TYPE.GROUP_CHAT || !message) return ''
  if (extendOf(message).extend_type === 'promptMessage') return ''
  // When the newest message is hidden, the sender of the last visible one is named instead.
  const { fromRoster } = (message.isVisible ? message : entry.lastVisibleMsg) ?? {}
  const isOther = fromRoster && fromRoster.id !== KWIMCache.chat.getUserID()
  // The user's own messages carry no name, and neither do those of people whose name is not known
  // yet.
  return isOther && follow(fromRoster).isNamed ? `${fromRoster.name}: ` : ''
}

const messageOf = ({ message }: Digest) => (message instanceof IMMessage ? follow(message) : undefined)

/** Whose unread messages concern the user most. */
function callOf({ atVersion, followVersion }: IMDigest): string | undefined {
  // A mention outranks a followed person when both are unread.
  if (atVersion) return lang('有人@我')
  return followVersion ? lang('特别关注') : undefined
}

function markOf(entry: Digest): Partial<PreviewLine> {
  if (!(entry instanceof IMDigest)) return {}
  // Urgent outranks both a mention and a followed person, and is the one tag with isUrgent set.
  return entry.urgentVersion ? { tag: lang('加急'), isUrgent: true } : { tag: callOf(entry) }
}

const revoked = () => lang('撤回了一条消息')

/**
 * Expects an entry with a revoker; digestText checks that first. In a group, a revoker who is not
 * the sender is shown as the owner: sender 5 and revoker 9 give the owner's line, 5 and 5 give
 * "you" or the name.
 */
function revokeText(entry: IMDigest): string {
  const { revoker, type, from } = entry
  if (type === CHAT_TYPE.GROUP_CHAT && revoker?.sender?.id !== revoker?.id)
    return `${lang('群主')} ${revoked()}`
  if (type === CHAT_TYPE.PUB_ACCOUNT) return `${from?.name ?? ''} ${revoked()}`
  const isOwn = revoker?.id === KWIMCache.chat.getUserID()
  return `${isOwn ? lang('你') : (follow(revoker?.roster)?.name ?? '')} ${revoked()}`
}

/** The group assistant names who took back the newest message of its groups. */
function revokedInFold(entry: Digest): string {
  // Other folds and entries yield an empty string, so that digestTitle goes on to the plain
  // digest.
  const recent = entry.id === groupAssistantId && entry instanceof IMFoldDigest ? entry.recent : undefined
  if (!(recent instanceof IMDigest) || !recent.revoker) return ''
  const { id, sender, roster } = recent.revoker
  if (sender?.id !== id) return `${lang('群主')} ${revoked()}`
  return (id === KWIMCache.chat.getUserID() ? lang('你') : (follow(roster)?.name ?? '')) + revoked()
}

/**
 * Zero unread groups give an empty string, and the row then shows its usual preview.
 */
const newsOfGroups = (fold: Digest) =>
  fold instanceof IMFoldDigest && fold.id === groupAssistantId && fold.unreadItem
    ? lang('<%=num%>个群有新消息', { num: fold.unreadItem })
    : ''

/** The newest of a conversation in one line. */
export function digestText(entry: Digest): PreviewLine {
  const message = messageOf(entry)
  // Comes before the checks on the message, so a message taken back is never previewed by its
  // content.
  if (entry instanceof IMDigest && entry.revoker) {
    return { tag: callOf(entry), markup: htmlEscape(revokeText(entry)) }
  }
  if (message?.data.contentType === MESSAGE_CONTENT_TYPE.UNREAL) return { markup: '' }
  const hidden = message && onlySomeToRead(message)
  if (hidden) return { markup: htmlEscape(hidden) }
  const news = newsOfGroups(entry)
  if (news) return { tag: news, markup: '' }
  // The sender is escaped here because it is raw; the body is markup already, and escaping it
  // again would show its entities as text.
  return { ...markOf(entry), markup: htmlEscape(getSender(entry, message)) + bodyOf(entry, message) }
}

const unsupported = '不支持查看此消息，试试升级最新版或使用移动端查看'

/** The same at full length, for those who point at it. */
export function digestTitle(entry: Digest): string {
  const message = messageOf(entry)
  const hidden = message && onlySomeToRead(message)
  // Comes before the kinds below, so that a restricted message does not give away its text in the
  // title.
  if (hidden) return hidden
  const kind = message && extendOf(message).extend_type
  if (kind === 'applyFileMessage') return applying(entry)
  if (kind === 'businessTemplateMessage') return lang(unsupported)
  return revokedInFold(entry) || plainDigest(entry, message)
}
