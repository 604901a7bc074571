/*
 * Builds the entries above the conversation list, for to-dos, notices and alerts, from the digests
 * in the cache. It picks the ids, reads the digest of each, and makes one line of markup from its
 * newest message. Nothing is kept here, so each call gives the state of that moment.
 */
import { lang } from '#common/language'
import { vuexBridge } from '#common/vuexBridge'
import { shortCount } from '#common/text'
import { type Digest, KWIMCache } from '#im/cache'
import { IMNotifyDigest } from '#im/cache/digests/notifyDigest'
import { IMTodoDigest } from '#im/cache/digests/todoDigest'
import { follow, messageTextToHtml } from '#web/base'
import { withoutNumbers } from '#web/shared/notifications/notification'

/**
 * The keys are also the ids under which the cache holds the digests.
 */
const kinds = {
  todo_digest: { type: 'todo', title: '待办任务', none: '还没有待办任务～', usage: 'korvane_todo' },
  notify_app: {
    type: 'pubaccount',
    title: '工作通知',
    none: '还没有未读通知～',
    usage: 'korvane_notifications',
  },
  notify_alarm: { type: 'pubaccount', title: '预警通知', none: '还没有未读预警～', usage: 'korvane_alarm' },
} as const

/** A centre above the conversations: what it has for the user, and its newest. */
export interface TopEntry {
  id: keyof typeof kinds
  type: string
  title: string
  usage: string
  /** A dash until the service has told. */
  count: string
  isUnread: boolean
  isMuted: boolean
  markup: string
}

/**
 * Takes the digest in the user's language, then the content in that language, then the entry's own
 * digest; a text that is empty without its numbers makes way for the next. Undefined means there
 * is no newest message, which lineOf has to tell from an empty text.
 */
function newestText(entry: IMTodoDigest | IMNotifyDigest): string | undefined {
  const newest = entry instanceof IMTodoDigest ? entry.message : entry.notify
  if (!newest) return
  const texts = newest.i18n?.data?.[vuexBridge.getLanguage().alias ?? '']
  return withoutNumbers(texts?.digest ?? '') || withoutNumbers(texts?.content ?? '') || entry.digest
}

function lineOf(entry: IMTodoDigest | IMNotifyDigest, none: string): string {
  const text = newestText(entry)
  const isCounted = entry instanceof IMTodoDigest && entry.unreadNum > 0
  // the newest one is fetched when the last is done
  const line = text ?? (isCounted ? '' : lang(none))
  // Only to-dos get this prefix: 3 unread give "[3条未读] " before the text, or alone while the
  // newest is still missing.
  const unread = isCounted ? `[${shortCount(entry.unreadNum, 999)}${lang('条未读')}] ` : ''
  return messageTextToHtml(unread + line, true)
}

const isCentre = (entry?: Digest) => entry instanceof IMTodoDigest || entry instanceof IMNotifyDigest

/** Nothing is called empty before the service has told. */
function topEntry(id: keyof typeof kinds): TopEntry {
  const { type, title, none, usage } = kinds[id]
  const manager = follow(KWIMCache.getDigestManager())
  const entry = follow(manager.get(id))
  const shared = { id, type, title, usage }
  if (!isCentre(entry)) return { ...shared, count: '-', isUnread: false, isMuted: false, markup: '' }
  // Unread notices prove themselves, but 0 is believed only when the manager is complete. Until
  // then the entry shows a dash and no line.
  const [count, isTold] =
    entry instanceof IMTodoDigest
      ? [entry.todoCount, entry.isCounted]
      : [entry.unreadNum, entry.unreadNum > 0 || manager.isComplete]
  // Muting takes away the unread state but not the number: 4 unread in a muted entry still show as
  // 4.
  return {
    ...shared,
    count: isTold ? shortCount(count, 999) : '-',
    isUnread: entry.unreadNum > 0 && !entry.mute,
    isMuted: entry.mute,
    markup: isTold ? lineOf(entry, none) : '',
  }
}

/** Alerts have an entry only for those who get any. */
export function topEntries(): TopEntry[] {
  const manager = follow(KWIMCache.getDigestManager())
  const ids = ['todo_digest', 'notify_app', 'notify_alarm'] as const
  return ids.filter(id => id !== 'notify_alarm' || manager.get(id)).map(topEntry)
}
