/*
 * Makes the markup that a notification is shown with. The texts are picked by language, rid of
 * their number marks and filtered, and only then is the phrase looked for, so that the added spans
 * and links are not filtered away again. The search runs over the plain text of the parsed markup,
 * which lets a phrase be found across tags.
 */
import { textOf } from '#common/json'
import { vuexBridge } from '#common/vuexBridge'
import { xssFilter } from '#common/xssFilter'
import {
  type NotificationMessage,
  givenNotification,
  withoutNumbers,
} from '#web/shared/notifications/notification'

const withoutTags = (markup: string) => markup.replace(/<[^<>]*>/g, '')

/** What a notification says in the reader's language, else as it came. */
export function notificationTexts({ notify, i18n }: NotificationMessage) {
  // Each field falls back by itself: with a translated content but an empty translated title, the
  // title is the original one.
  const own = i18n?.data?.[vuexBridge.getLanguage().alias ?? '']
  return {
    title: own?.title || notify?.title || '',
    content: own?.content || notify?.content || '',
    highlight: own?.highlight || notify?.highlight || '',
  }
}

/** Emphasises the first place of a phrase. Only words are wrapped, so that no tag is ever cut. */
function emphasise(markup: string, phrase: string, address?: string): string {
  // The content of a template is inert, so parsing the markup here loads no pictures and runs no
  // scripts.
  const template = document.createElement('template')
  template.innerHTML = markup
  const start = (template.content.textContent ?? '').indexOf(phrase)
  if (start < 0) return markup
  const end = start + phrase.length
  const walker = document.createTreeWalker(template.content, NodeFilter.SHOW_TEXT)
  // Collected before anything is split, because nodes added during the walk would be visited too
  // and put the count in at out of step.
  const pieces: { node: Text; from: number; to: number }[] = []
  for (let at = 0; walker.nextNode();) {
    const node = walker.currentNode as Text
    // The part of the phrase inside this node, counted from the node's start. For a phrase from 1
    // to 7 and the nodes "去", "2.0" and " 评审", the first gives 1 to 1 and is skipped, the others
    // give 0 to 3 each.
    const [from, to] = [Math.max(start - at, 0), Math.min(end - at, node.length)]
    if (from < to) pieces.push({ node, from, to })
    at += node.length
  }
  for (const { node, from, to } of pieces) {
    // splitText returns what follows the cut. The first cut drops the words before the phrase, the
    // second those after it.
    const marked = from ? node.splitText(from) : node
    if (to - from < marked.length) marked.splitText(to - from)
    const mark = document.createElement(address ? 'a' : 'span')
    mark.className = 'highlight'
    if (address) mark.dataset.href = address
    // The mark takes the node's place before it takes the node in; the other way round the node
    // would already be inside the mark that is to replace it.
    marked.replaceWith(mark)
    mark.append(marked)
  }
  return template.innerHTML
}

/** The text of a notification as markup, its most important words emphasised. Refused invitations emphasise nothing. */
export function notificationMarkup(message: NotificationMessage): string {
  const { content, highlight } = notificationTexts(message)
  const { type, type_detail: kind } = givenNotification(message)
  const isInvitation = /^(schedule|calendar_share)_invite/.test(textOf(kind)) && textOf(type) === '25'
  if (isInvitation && message.notify?.pending === 2) return xssFilter(content)
  const text = xssFilter(withoutNumbers(content))
  // The highlight may carry tags of its own, which would never be found in plain text.
  const phrase = withoutTags(withoutNumbers(highlight))
  return text && phrase ? emphasise(text, phrase, message.notify?.url) : text
}
