import type { NameCardOptions } from '#common/actions/contacts'
import { reportUsage } from '#common/shell'
import { launch } from '#web/base'
import NameCard from './NameCard.vue'

/** Shows who somebody is. Each call shows a card of its own, on top of those that are open. */
export function showNameCard(options: NameCardOptions) {
  reportUsage({ dtxt: 'user_info_card' })
  const container = document.querySelector('.KW-container') ?? undefined
  const card = launch(NameCard, { options }, { container })
  return { close: card.close }
}
