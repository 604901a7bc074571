export type LiveCardUpdate = Record<string, unknown>

/** A card whose content the service keeps current. */
export class IMLiveCard {
  id?: string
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
    Object.assign(this, update)
  }
}
