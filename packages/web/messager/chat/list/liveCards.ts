/*
 * Watches a message list and asks the message manager for the current state of its cards. Messages
 * new to the list pass through the watcher, which records live cards by card id and requests them
 * at once, while universal cards are requested by message id. Bus events later repeat the request
 * for recorded live cards only.
 */
import { type Ref, watch } from 'vue'
import { isAgent } from '#common/ids'
import { textOf } from '#common/json'
import { KWIMCache } from '#im/cache'
import { type IMMessage } from '#im/cache/messages/message'
import { MESSAGE_CONTENT_TYPE, customDataOf } from '#im/client'
import { useBusEvents } from '#web/base'
import { type OpenChat } from '../openChat'

/**
 * An empty string means no live card, so this also serves as the filter below.
 */
const cardIdOf = ({ data }: IMMessage) =>
  data.contentType !== MESSAGE_CONTENT_TYPE.UNIVERSAL && data.extend?.extend_type === 'liveCardMessages'
    ? textOf(customDataOf(data.extend).id)
    : ''

/** Cards change after they were sent. What comes into the list is brought up to date, and live cards whenever they change. */
export function useLiveCards({ id, type }: Pick<OpenChat, 'id' | 'type'>, list: Ref<IMMessage[]>): void {
  // Compared by object, not by id: a message replaced by a new object counts as added again.
  const known = new Set<IMMessage>()
  /** Card → message. */
  const liveCards = new Map<string, string>()
  const messages = () => KWIMCache.getMessageManager()

  // Limits universal cards only; live cards are refreshed in every conversation.
  const isRefreshed = type === 'chat' || type === 'groupchat' || isAgent(id)

  // Cards must already be in `liveCards`, so the watcher fills the map first.
  function refresh(cards: Iterable<string>): void {
    const record = Object.fromEntries([...cards].map(card => [card, liveCards.get(card)!]))
    messages().updateMessageLiveInfo({ liveCardRequestIdRecord: record })
  }

  watch(
    list,
    shown => {
      const added = shown.filter(message => !known.has(message))
      for (const message of added) known.add(message)
      const live = added.filter(cardIdOf)
      // If m1 and m2 carry the same card, the later m2 replaces m1, and an event for m1 then finds
      // nothing.
      for (const message of live) liveCards.set(cardIdOf(message), message.id)
      refresh(live.map(cardIdOf))
      const universal = added.filter(({ data }) => data.contentType === MESSAGE_CONTENT_TYPE.UNIVERSAL)
      if (!isRefreshed || !universal.length) return
      const chatId = KWIMCache.chat.getJIDUtil().buildConversationJID(id, type)
      messages().getUpdateMessages([{ chatId, packetIds: universal.map(message => message.id) }])
    },
    { immediate: true },
  )

  useBusEvents({
    onReceiveLiveCardMessage(message) {
      const card = [...liveCards].find(([, messageId]) => messageId === message.id)?.[0]
      if (card) refresh([card])
    },
    onReceiveLiveCardMessageChange: card => void (liveCards.has(card) && refresh([card])),
  })
}
