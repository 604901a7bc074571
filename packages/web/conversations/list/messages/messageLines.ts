import { EVERYBODY } from '#common/ids'
import { textOf } from '#common/json'
import { lang } from '#common/language'
import { decodeEntities, highlightText, htmlEscape } from '#common/text'
import { KWIMCache, type Peer, extendTypeOf, getMessageSummary } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import { CHAT_TYPE, extendKindOf } from '#im/client'
import { follow, langFilter, previewToHtml, useUserStore } from '#web/base'
import type { PreviewLine } from '../digestText'

/** What a row says of its message, and the same as plain text. */
export interface MessageLine extends PreviewLine {
  hint: string
}

export const isInGroup = ({ type }: IMMessage): boolean => type === CHAT_TYPE.GROUP_CHAT

export function peerName(peer?: Peer): string {
  const { name, spellName } = (follow(peer) ?? {}) as { name?: string; spellName?: string }
  return decodeEntities(name || spellName || '')
}

/** Told as what happened, wherever it stands. */
const revoked = '撤回了一条消息'

function plainText(message: IMMessage): string {
  const summary = getMessageSummary(message)
  const { extend } = message.data
  const kind = extendTypeOf(message)
  if (!summary && kind === 'businessTemplateMessage') {
    return lang('不支持查看此消息，试试升级最新版或使用移动端查看')
  }
  if (summary && extend && kind === 'applyFileMessage') {
    return extendKindOf(extend).rowLine?.(extend, { type: message.type, digest: summary }) ?? summary
  }
  return summary.replace(revoked, () => lang(revoked))
}

const markColour = '#db1616'
const forAll = ['@所有人', '@All People']

/** Marks where the user is called, all people first. The name is escaped, as it is in the markup. */
function withCalls(markup: string, message: IMMessage): string | undefined {
  const called = message.data.atuser ?? []
  const own = KWIMCache.chat.getUserID()
  const ownName = textOf(useUserStore().userInfo.name)
  const texts = [
    ...(called.includes(EVERYBODY) ? forAll : []),
    ...(called.includes(String(own)) && ownName ? [`@${htmlEscape(ownName)}`] : []),
  ]
  if (message.isRevoke || !texts.length) return
  return highlightText(
    markup,
    texts.map(text => ({ text, color: markColour })),
  )
}

/** In a group it has to be said who speaks. */
function sender(message: IMMessage): string {
  const { fromRoster } = message
  if (!isInGroup(message) || !fromRoster || fromRoster.id === KWIMCache.chat.getUserID()) return ''
  const name = peerName(fromRoster)
  return name && `${name}: `
}

export function mentionLine(message: IMMessage): MessageLine {
  const text = plainText(message)
  const hint = langFilter(text)
  const markup = previewToHtml(text)
  return { markup: htmlEscape(sender(message)) + (withCalls(markup, message) ?? markup), hint }
}

export function urgentLine(message: IMMessage): MessageLine {
  return { ...mentionLine(message), tag: lang('加急'), isUrgent: true }
}

/** Who is followed stands out, unless the message calls the user himself. */
export function followLine(message: IMMessage): MessageLine {
  const text = plainText(message)
  const hint = langFilter(text)
  const markup = previewToHtml(text)
  const called = withCalls(markup, message)
  if (called !== undefined) return { markup: htmlEscape(sender(message)) + called, hint }
  const tag = isInGroup(message) ? peerName(message.fromRoster) : ''
  return { tag: tag || undefined, isFollowed: true, markup, hint }
}

export function laterLine(message: IMMessage): MessageLine {
  const text = sender(message) + plainText(message)
  return { markup: previewToHtml(text, true), hint: langFilter(text) }
}

const hour = 3_600_000
const day = 24 * hour
/** The company counts in months of 30 days, and in years of twelve of them. */
const month = 30 * day
const spans = [
  [12 * month, '在手<%=num%>年'],
  [month, '在手<%=num%>个月'],
  [day, '在手<%=num%>天'],
  [hour, '在手<%=num%>h'],
] as const

/** How long a message has been put off. */
export function getInHandTime(pending: unknown): string {
  const time = Number(pending) || 0
  const span = spans.find(([length]) => time > length)
  return span ? lang(span[1], { num: Math.floor(time / span[0]) }) : lang('在手1h内')
}
