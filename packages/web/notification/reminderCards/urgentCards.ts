import type { UrgentChange } from '#common/actions/notification'
import { systemClock } from '#common/clock'
import { formatTimestamp } from '#common/dateText'
import { lang } from '#common/language'
import type { StrongDialogCard } from '#common/strongDialog'
import { KWIMCache, getMessageSummary } from '#im/cache'
import { IMMessage } from '#im/cache/messages/message'
import { parseRow } from '#im/cache/messages/storedMessage'
import type { StoredMessage } from '#im/database'

const businessType = 'urgentMsg'

type Row = Partial<StoredMessage> & { id: string; urgentTs?: number }

const action = (data: object) => ({ type: 'custom', isDismissOnClick: true, data })
const text = (defaultText: string) => ({ defaultText, i18n: {} })
const line = (icon: string, words: string) => ({ type: 'text', icon, text: text(words) })

const senderOf = ({ type, fromRoster, opposite }: IMMessage) => (type === 'groupchat' ? fromRoster : opposite)

/** The card of a message that somebody urges the user to read; none while nothing can be said of it. */
function cardOf(message: IMMessage, urgentTs?: number): StrongDialogCard | undefined {
  const { id, type, opposite, sessionVersion, dateline } = message
  const isGroup = type === 'groupchat'
  const sender = senderOf(message)?.name
  const summary = getMessageSummary(message)
  if (!sender || !summary) return
  const data = { type: 'MESSAGE_URGENT_DETAIL', id, chatType: type, oppositeId: opposite?.id, sessionVersion }
  const detail = action(data)
  const sent = line(
    'icon-talk_later_normal',
    `${lang('发送于')}${lang('：')}${formatTimestamp(dateline, 'yyyy-MM-dd HH:mm')}`,
  )
  const group = line('icon-users', `${lang('来自').trim()}${lang('：')}${opposite?.name ?? ''}`)
  return {
    dialogId: `urgent_message_${id}`,
    businessType,
    businessId: id,
    timeMillis: urgentTs,
    titleZone: { icon: 'icon-flash', text: text(lang('消息加急')), button: { showCloseButton: false } },
    contentZone: {
      title: { text: text(`${sender}: ${summary}`) },
      body: isGroup ? [sent, group] : [sent],
    },
    bottomZone: {
      buttons: [
        // only closes it: an unread one comes back with the next sign-in or connection (`onUrgentLoaded`)
        { text: text(lang('下次提醒')), isPrimary: false, actions: [action({})] },
        { text: text(lang('立即查看')), isPrimary: true, actions: [detail] },
      ],
    },
    jumps: [detail],
  }
}

/** From the cache, else from what is stored of it; the message itself stays out of the cache. */
function messageOf(row: Row): IMMessage | undefined {
  const cached = KWIMCache.getMessageManager().get(row.id)
  if (cached) return cached
  const parsed = row.content && row.contentType ? parseRow(row) : undefined
  return parsed && new IMMessage(parsed)
}

type Show = (cards: StrongDialogCard[]) => void

/** So many seconds a card waits for its sender's name, who is a number until then. */
const patience = 5

/** Messages whose cards still wait, unless they are read meanwhile. */
const awaited = new Set<string>()

function remind(rows: Row[], show: Show, seconds = patience): void {
  const found = rows.flatMap(row => {
    const message = messageOf(row)
    const sender = message && senderOf(message)
    const isReady = !seconds || !sender || !('isNamed' in sender) || sender.isNamed
    return message ? { row, message, isReady } : []
  })
  const cards = found.flatMap(({ row, message, isReady }) =>
    isReady ? (cardOf(message, row.urgentTs) ?? []) : [],
  )
  if (cards.length) show(cards)
  const waiting = found.flatMap(({ row, isReady }) => (isReady ? [] : row))
  if (!waiting.length) return
  for (const { id } of waiting) awaited.add(id)
  const member = KWIMCache.chat.getUserID()
  systemClock.after(1000, () => {
    const unread = waiting.filter(({ id }) => awaited.delete(id))
    if (KWIMCache.chat.getUserID() === member) remind(unread, show, seconds - 1)
  })
}

const isKnown = ({ id, content, contentType }: Row) =>
  Boolean(KWIMCache.getMessageManager().get(id) ?? (content && contentType))

const readRows = async () => ((await KWIMCache.database.urgent.queryUreadUrgent()) ?? []) as Row[]

/** What is at hand shows at once; messages that are missing here follow with the service's answers. */
async function remindOfAll(callback: Show) {
  const rows = await readRows()
  remind(rows, callback)
  const addresses = KWIMCache.chat.getJIDUtil()
  const missing = new Map<string, string[]>()
  for (const { id, type, oppositeId = '' } of rows.filter(row => !isKnown(row))) {
    const node = addresses.getNode(oppositeId)
    const address = type === 'groupchat' ? addresses.buildChatGroupJID(node) : addresses.buildUserJID(node)
    missing.set(address, [...(missing.get(address) ?? []), id])
  }
  if (!missing.size) return
  const requests = [...missing].map(([chatId, packetIds]) => ({ chatId, packetIds, msgType: 1 }))
  KWIMCache.getMessageManager().getUpdateMessages(
    requests,
    () => void readRows().then(all => remind(all, callback)),
  )
}

/** Makes the cards of urgent messages, and says which go once they are read. */
export async function urgentMsgHandle(change: UrgentChange): Promise<void> {
  if (change.type === 'beDingRead') {
    const { packetIds = [], callback } = change
    for (const id of packetIds) awaited.delete(id)
    if (packetIds.length) callback(packetIds.map(id => ({ businessType, businessId: id })))
    return
  }
  if (change.type === 'localBeding') return remindOfAll(change.callback)
  const message = change.message as Row & { urgentInfo?: { urgentTs?: number } }
  remind([{ ...message, urgentTs: message.urgentInfo?.urgentTs }], change.callback)
}
