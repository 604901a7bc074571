import { readFields } from '#common/json'

export type LiveCardUpdate = Record<string, unknown>

const fields = [
  'id',
  'icon',
  'title',
  'content',
  'state',
  'stateDefault',
  'mobileUrl',
  'webUrl',
  'tenantId',
  'createTs',
  'updateTs',
  'receiver',
  'source',
  'serviceCode',
  'targetUser',
  'buttons',
] as const

const cardFields = ['title', 'content', 'state', 'stateDefault', 'url'] as const

/** A card whose content the service keeps current. */
export class IMLiveCard {
  id?: string
  icon?: string
  title?: string
  content?: string
  state?: string
  stateDefault?: string
  mobileUrl?: string
  webUrl?: string
  url?: string
  tenantId?: string
  createTs?: number
  updateTs?: number
  receiver?: unknown
  source?: string
  serviceCode?: string
  targetUser: unknown[] = []
  buttons?: unknown

  constructor(update?: LiveCardUpdate) {
    if (update) this.build(update)
  }

  build(update: LiveCardUpdate): void {
    this.take(fields, update)
    this.take(cardFields, readFields(update.cardMessage ?? update.card_message))
  }

  private take(names: readonly string[], update: LiveCardUpdate): void {
    for (const name of names) if (update[name]) Object.assign(this, { [name]: update[name] })
  }
}
