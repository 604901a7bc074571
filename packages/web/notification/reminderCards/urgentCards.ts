import type { UrgentChange } from '#common/actions/notification'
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

/** The card of a message that somebody urges the user to read; none while nothing can be said of it. */
function cardOf(message: IMMessage, urgentTs?: number): StrongDialogCard | undefined {
  const { id, type, opposite, sessionVersion, dateline } = message
  const isGroup = type === 'groupchat'
  const sender = (isGroup ? message.fromRoster : opposite)?.name
  const summary = getMessageSummary(message)
  if (!sender || !summary) return
  const data = { type: 'MESSAGE_URGENT_DETAIL', id, chatType: type, oppositeId: opposite?.id, sessionVersion }
  const detail = action(data)
  const sent = line(
    'icon-talk_later_normal',
    `${lang('发送于')}：${formatTimestamp(dateline, 'yyyy-MM-dd HH:mm')}`,
  )
  const group = line('icon-users', `${lang('来自')}：${opposite?.name ?? ''}`)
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
        { text: text(lang('下次提醒')), isPrimary: false, actions: [action({})] },
        { text: text(lang('立即查看')), isPrimary: true, actions: [detail] },
      ],
    },
    jumps: [detail],
  }
}

/** From the cache, else from what is stored of it; the message itself stays out of the cache. */
function cardOfRow(row: Row): StrongDialogCard | undefined {
  const cached = KWIMCache.getMessageManager().get(row.id)
  if (cached) return cardOf(cached, row.urgentTs)
  const parsed = row.content && row.contentType ? parseRow(row) : undefined
  return parsed && cardOf(new IMMessage(parsed), row.urgentTs)
}

const isKnown = ({ id, content, contentType }: Row) =>
  Boolean(KWIMCache.getMessageManager().get(id) ?? (content && contentType))

const readRows = async () => ((await KWIMCache.database.urgent.queryUreadUrgent()) ?? []) as Row[]

/** What is at hand shows at once; messages that are missing here follow with the service's answers. */
async function remindOfAll(callback: (cards: StrongDialogCard[]) => void) {
  const show = (rows: Row[]) => {
    const cards = rows.flatMap(row => cardOfRow(row) ?? [])
    if (cards.length) callback(cards)
  }
  const rows = await readRows()
  show(rows)
  const addresses = KWIMCache.chat.getJIDUtil()
  const missing = new Map<string, string[]>()
  for (const { id, type, oppositeId = '' } of rows.filter(row => !isKnown(row))) {
    const node = addresses.getNode(oppositeId)
    const address = type === 'groupchat' ? addresses.buildChatGroupJID(node) : addresses.buildUserJID(node)
    missing.set(address, [...(missing.get(address) ?? []), id])
  }
  if (!missing.size) return
  const requests = [...missing].map(([chatId, packetIds]) => ({ chatId, packetIds, msgType: 1 }))
  KWIMCache.getMessageManager().getUpdateMessages(requests, () => void readRows().then(show))
}

/** Makes the cards of urgent messages, and says which go once they are read. */
export async function urgentMsgHandle(change: UrgentChange): Promise<void> {
  if (change.type === 'beDingRead') {
    if (change.packetIds) change.callback(change.packetIds.map(id => ({ businessType, businessId: id })))
    return
  }
  if (change.type === 'localBeding') return remindOfAll(change.callback)
  const message = change.message as Row & { urgentInfo?: { urgentTs?: number } }
  const card = cardOfRow({ ...message, urgentTs: message.urgentInfo?.urgentTs })
  if (card) change.callback([card])
}
