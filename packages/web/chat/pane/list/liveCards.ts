import { type Ref, onScopeDispose, watch } from 'vue'
import { systemClock } from '#common/clock'
import { growingPause } from '#common/growingPause'
import { isClaw } from '#common/ids'
import { textOf } from '#common/json'
import { MEANT } from '#http/serviceError'
import { KWIMCache } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import { MESSAGE_CONTENT_TYPE, customDataOf } from '#im/client'
import { follow, useBusEvents } from '#web/base'
import type { OpenChat } from '../openChat'

const cardIdOf = ({ data }: IMMessage) =>
  data.contentType !== MESSAGE_CONTENT_TYPE.UNIVERSAL && data.extend?.extend_type === 'liveCardMessages'
    ? textOf(customDataOf(data.extend).id)
    : ''

/** Cards change after they were sent. What comes into the list is brought up to date, and live cards whenever they change. */
export function useLiveCards({ id, type }: Pick<OpenChat, 'id' | 'type'>, list: Ref<IMMessage[]>): void {
  const known = new Set<IMMessage>()
  /** Message → card. One that was sent on stands there several times. */
  const liveCards = new Map<string, string>()
  /** Message → how often in a row the service has said that there is no such card. */
  const denials = new Map<string, number>()
  const messages = () => KWIMCache.getMessageManager()

  const isRefreshed = type === 'chat' || type === 'groupchat' || isClaw(id)

  /** Each request can name a card once. */
  function refresh(ids: readonly string[]): void {
    const record = Object.fromEntries(ids.map(id => [liveCards.get(id)!, id]))
    messages().updateMessageLiveInfo({
      liveCardRequestIdRecord: record,
      answered: (id, isThere) => void denials.set(id, isThere ? 0 : (denials.get(id) ?? 0) + 1),
    })
    const asked = Object.values(record)
    if (asked.length < ids.length) refresh(ids.filter(id => !asked.includes(id)))
  }

  watch(
    list,
    shown => {
      const added = shown.filter(message => !known.has(message))
      for (const message of added) known.add(message)
      const live = added.filter(cardIdOf)
      for (const message of live) liveCards.set(message.id, cardIdOf(message))
      refresh(live.map(({ id: message }) => message))
      const universal = added.filter(({ data }) => data.contentType === MESSAGE_CONTENT_TYPE.UNIVERSAL)
      if (!isRefreshed || !universal.length) return
      const chatId = KWIMCache.chat.getJIDUtil().buildConversationJID(id, type)
      messages().getUpdateMessages([{ chatId, packetIds: universal.map(message => message.id) }])
    },
    { immediate: true },
  )

  /** One that is gone for good is left to the user's own press. */
  const mayCome = ({ id }: IMMessage) => liveCards.has(id) && (denials.get(id) ?? 0) < MEANT
  const failed = () => list.value.filter(one => follow(one).liveCardLoadState === 'error' && mayCome(one))
  let stopWaiting: (() => void) | undefined
  /** Between the tries to get a card that could not be had. */
  const pause = growingPause(2000, 60_000)
  function askAgain(): void {
    stopWaiting = systemClock.after(pause.next(), () => {
      stopWaiting = undefined
      const ids = failed().map(message => message.id)
      if (!ids.length) return pause.reset()
      askAgain()
      refresh(ids)
    })
  }
  watch(
    () => failed().length > 0,
    hasFailed => void (hasFailed && !stopWaiting && askAgain()),
    { immediate: true },
  )
  onScopeDispose(() => stopWaiting?.())

  useBusEvents({
    onReceiveLiveCardMessage: message => void (liveCards.has(message.id) && refresh([message.id])),
    onReceiveLiveCardMessageChange(card) {
      const shown = [...liveCards].filter(([, known]) => known === card)
      if (shown.length) refresh(shown.map(([message]) => message))
    },
  })
}
