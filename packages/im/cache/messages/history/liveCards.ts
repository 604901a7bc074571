import { logger } from '#common/logger'
import { textOf } from '#common/json'
import { KWIMCache } from '../../cache'
import type { MessageUpdate } from '../../types'
import type { MessageHistory } from '../records'

/** Fetches what live cards show now. */
export const updateMessageLiveInfo: MessageHistory['updateMessageLiveInfo'] = ({
  liveCardRequestIdRecord: cards = {},
}) => {
  const ids = Object.keys(cards)
  if (!ids.length) return
  const messages = KWIMCache.getMessageManager()
  function update(card: string, given: MessageUpdate): void {
    const id = cards[card]
    if (id && messages.get(id)) messages.updateCache({ ...given, id })
  }
  for (const id of ids) update(id, { liveCardLoadState: 'loading' })
  KWIMCache.chat.getMessageLiveCardInfo({
    ids,
    success(answers) {
      const loaded = new Map(answers.map(card => [textOf(card.id), card]))
      for (const id of ids) {
        const liveCardInfo = loaded.get(id)
        update(
          id,
          liveCardInfo ? { liveCardInfo, liveCardLoadState: 'loaded' } : { liveCardLoadState: 'error' },
        )
      }
    },
    error(err) {
      logger.error({ message: '获取动态卡片信息异常, err:', extra: { err } })
      for (const id of ids) update(id, { liveCardLoadState: 'error' })
    },
  })
}
