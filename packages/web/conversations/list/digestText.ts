import { isRobot } from '#common/ids'
import { textOf } from '#common/json'
import { lang } from '#common/language'
import { decodeEntities, htmlEscape } from '#common/text'
import { vuexBridge } from '#common/vuexBridge'
import { type Digest, KWIMCache, extendTypeOf, getMessageSummary, isFailed, onlySomeToRead } from '#im/cache'
import { IMDigest } from '#im/cache/digests/digest'
import { IMFoldDigest } from '#im/cache/digests/foldDigest'
import { IMGroup } from '#im/cache/groups/group'
import { IMMessage } from '#im/cache/messages/message'
import { CHAT_TYPE, MESSAGE_CONTENT_TYPE, extendKindOf } from '#im/client'
import { follow, langFilter, previewToHtml } from '#web/base'
import { missingWriter, senderOf } from '#web/shared/senders'
import { groupAssistantId, shownName } from '#web/shared/shownName'

export function groupName(entry: Digest): string {
  const from = follow(entry.from)
  const name = (entry instanceof IMFoldDigest && entry.name) || from?.name
  const shown = name || (from instanceof IMGroup ? from.getJointName() : '')
  return decodeEntities(shownName(entry.id, shown))
}

/** The line of a row: a red tag in brackets, then markup. */
export interface PreviewLine {
  tag?: string
  isUrgent?: boolean
  /** Of somebody whom the user follows. */
  isFollowed?: boolean
  markup: string
}

/** The text as the service has translated it, else as it came. */
function plainDigest({ digest }: Digest, message?: IMMessage): string {
  const texts = message?.isVisible ? message.i18n?.data : undefined
  const translated = texts?.[vuexBridge.getLanguage().alias ?? '']?.digest
  return translated || digest || textOf(message?.data.content)
}

/** A row shows one line of it. */
const longest = 200

/** What stands for a message that is more than its text. */
function lineOf({ type, digest }: Digest, message?: IMMessage): string | undefined {
  const { extend } = message?.data ?? {}
  if (!extend) return undefined
  const { id, name } = follow(senderOf(message!)) ?? {}
  // until his card is there, he is called by his id
  return extendKindOf(extend).rowLine?.(extend, { type, digest, writer: name === id ? '' : name })
}

function bodyOf(entry: Digest, message?: IMMessage): string {
  const line = lineOf(entry, message)
  if (line) return htmlEscape(line)
  return htmlEscape(lang(entry.highlight)) + previewToHtml(plainDigest(entry, message).slice(0, longest))
}

/** Groups name who wrote, folds the conversation. */
function getSender(entry: Digest, message?: IMMessage): string {
  if (entry instanceof IMFoldDigest) {
    const name = follow(entry.recent?.from)?.name
    return name ? `[${name}]` : ''
  }
  if (!(entry instanceof IMDigest) || entry.type !== CHAT_TYPE.GROUP_CHAT || !message) return ''
  if (extendTypeOf(message) === 'promptMessage') {
    follow(message.fromRoster)
    const writer = !lineOf(entry, message) && missingWriter(plainDigest(entry, message), message)
    return writer ? `${writer}: ` : ''
  }
  const { fromRoster } = (message.isVisible ? message : entry.lastVisibleMsg) ?? {}
  const isOther = fromRoster && fromRoster.id !== KWIMCache.chat.getUserID()
  return isOther && follow(fromRoster).isNamed ? `${fromRoster.name}: ` : ''
}

const messageOf = ({ message }: Digest) => (message instanceof IMMessage ? follow(message) : undefined)

/** Whose unread messages concern the user most. */
function callOf({ atVersion, followVersion }: IMDigest): string | undefined {
  if (atVersion) return lang('有人@我')
  return followVersion ? lang('特别关注') : undefined
}

function markOf(entry: Digest): Partial<PreviewLine> {
  if (!(entry instanceof IMDigest)) return {}
  return entry.urgentVersion ? { tag: lang('加急'), isUrgent: true } : { tag: callOf(entry) }
}

const revoked = () => lang('撤回了一条消息')

function revokerOf({ revoker, type, from }: IMDigest): string {
  if (type === CHAT_TYPE.GROUP_CHAT && revoker?.sender?.id !== revoker?.id) return lang('群主')
  if (type === CHAT_TYPE.PUB_ACCOUNT) return from?.name ?? ''
  const isOwn = revoker?.id === KWIMCache.chat.getUserID()
  return isOwn ? lang('你') : (follow(revoker?.roster)?.name ?? '')
}

/** The group assistant names who took back the newest message of its groups. */
function revokedInFold(entry: Digest): string {
  const recent = entry.id === groupAssistantId && entry instanceof IMFoldDigest ? entry.recent : undefined
  if (!(recent instanceof IMDigest) || !recent.revoker) return ''
  const { id, sender, roster } = recent.revoker
  if (sender?.id !== id) return `${lang('群主')} ${revoked()}`
  return (id === KWIMCache.chat.getUserID() ? lang('你') : (follow(roster)?.name ?? '')) + revoked()
}

const newsOfGroups = (fold: Digest) =>
  fold instanceof IMFoldDigest && fold.id === groupAssistantId && fold.unreadItem
    ? lang('<%=num%>个群有新消息', { num: fold.unreadItem })
    : ''

/** The newest of a conversation in one line. */
export function digestText(entry: Digest): PreviewLine {
  const message = messageOf(entry)
  if (entry instanceof IMDigest && entry.revoker) {
    return { tag: callOf(entry), markup: htmlEscape(`${revokerOf(entry)} ${revoked()}`) }
  }
  if (message?.data.contentType === MESSAGE_CONTENT_TYPE.UNREAL) return { markup: '' }
  const hidden = message && onlySomeToRead(message)
  if (hidden) return { markup: htmlEscape(hidden) }
  const news = newsOfGroups(entry)
  if (news) return { tag: news, markup: '' }
  return { ...markOf(entry), markup: htmlEscape(getSender(entry, message)) + bodyOf(entry, message) }
}

export const draftText = (text: string): PreviewLine => ({
  tag: lang('草稿'),
  markup: previewToHtml(text.slice(0, longest)),
})

/** What did not leave. The user may have moved on before that was known, and nothing else tells him of it. */
export const unsentIn = ({ id }: Digest): IMMessage | undefined =>
  follow(KWIMCache.getMessageManager().listOf(id))
    .getAll()
    .findLast(message => message.temped && isFailed(follow(message)))

/** As long as nothing newer has come. */
export function unsentText(entry: Digest): PreviewLine | undefined {
  const unsent = unsentIn(entry)
  if (!unsent || unsent.dateline < follow(entry).dateline) return undefined
  return { tag: lang('未发送'), markup: previewToHtml(getMessageSummary(unsent).slice(0, longest)) }
}

/** The same among the unread ones. Robots write a lot, and only what mentions somebody is told of it. */
export function unreadText(entry: Digest): PreviewLine {
  if (!(entry instanceof IMDigest)) return digestText(entry)
  if (entry.revoker) return { markup: htmlEscape(revokerOf(entry) + revoked()) }
  const tag = callOf(entry)
  const message = messageOf(entry)
  const isChatter = !tag && isRobot(message?.fromRoster?.id) && !message?.data.atuser?.length
  if (isChatter) return { markup: htmlEscape(getSender(entry, message) + lang('发来一条消息')) }
  return { ...digestText(entry), tag, isUrgent: false }
}

/** The same at full length, for those who point at it. */
export function digestTitle(entry: Digest): string {
  const message = messageOf(entry)
  const hidden = message && onlySomeToRead(message)
  if (hidden) return hidden
  // its translation is still there
  if (entry instanceof IMDigest && entry.revoker) return `${revokerOf(entry)} ${revoked()}`
  const { extend } = message?.data ?? {}
  const title = extend && extendKindOf(extend).rowTitle?.(extend, entry)
  return title || revokedInFold(entry) || langFilter(plainDigest(entry, message))
}
