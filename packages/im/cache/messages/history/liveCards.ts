import { logger } from '#common/logger'
import { textOf } from '#common/json'
import { isRefused } from '#http/serviceError'
import { KWIMCache } from '../../cache'
import type { MessageUpdate } from '../../types'
import type { IMMessage } from '../message'
import type { MessageHistory } from '../records'

/** What was asked last for a message. An earlier answer may come later, and knows an old state of the card. */
const newest = new WeakMap<IMMessage, object>()

/** Fetches what live cards show now. */
export const updateMessageLiveInfo: MessageHistory['updateMessageLiveInfo'] = ({
  liveCardRequestIdRecord: cards = {},
  answered = () => {},
}) => {
  const ids = Object.keys(cards)
  if (!ids.length) return
  const messages = KWIMCache.getMessageManager()
  const messageOf = (card: string) => messages.get(cards[card] ?? '')
  function update(card: string, given: MessageUpdate): void {
    const message = messageOf(card)
    if (message && newest.get(message) === cards) messages.updateCache({ ...given, id: message.id })
  }
  for (const id of ids) {
    const message = messageOf(id)
    if (message) newest.set(message, cards)
    update(id, { liveCardLoadState: 'loading' })
  }
  KWIMCache.chat.getMessageLiveCardInfo({
    ids,
    success(answers) {
      const loaded = new Map(answers.map(card => [textOf(card.id), card]))
      for (const id of ids) {
        const liveCardInfo = loaded.get(id)
        answered(cards[id]!, Boolean(liveCardInfo))
        update(
          id,
          liveCardInfo ? { liveCardInfo, liveCardLoadState: 'loaded' } : { liveCardLoadState: 'error' },
        )
      }
    },
    error(err) {
      logger.error({ message: '获取动态卡片信息异常, err:', extra: { err } })
      for (const id of ids) {
        if (isRefused(err)) answered(cards[id]!, false)
        update(id, { liveCardLoadState: 'error' })
      }
    },
  })
}
