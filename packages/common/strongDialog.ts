import { type Fields, fieldsOf, numberIn, recordsOf, textOf } from './json'

/** A card that floats over the main window. Its zones are as the service writes them. */
export interface StrongDialogCard {
  dialogId: string
  businessType?: string
  businessId?: string
  /** The newest stands in front. */
  timeMillis?: number
  titleZone: Fields
  contentZone: Fields
  bottomZone?: Fields
  /** What a click on the card does. */
  jumps?: Fields[]
  /** The kinds of clients that it is meant for. */
  clients?: unknown
}

/** Whether this client is among those that a card names. */
export const namesThisClient = (clients: unknown): boolean => Array.isArray(clients) && clients.includes('pc')

/** A card that names no clients is for all of them. */
export const isForHere = (clients: unknown): boolean =>
  !clients || (Array.isArray(clients) && !clients.length) || namesThisClient(clients)

/** Names cards: one by its id, or those of a business by what they are about. */
export type StrongDialogTarget = Partial<Pick<StrongDialogCard, 'dialogId' | 'businessType' | 'businessId'>>

export const isTarget = (
  card: StrongDialogCard,
  { dialogId, businessType, businessId }: StrongDialogTarget,
): boolean =>
  (textOf(dialogId) !== '' && textOf(dialogId) === textOf(card.dialogId)) ||
  (textOf(businessId) !== '' && businessType === card.businessType && businessId === card.businessId)

/** The service sends several things to remind of in one dialog. Each becomes a card of its own. */
export function flattenStrongDialogZones(dialogs: unknown, now = Date.now()): StrongDialogCard[] {
  return recordsOf(dialogs).flatMap(dialog => {
    const zones = recordsOf(dialog.contentZones)
    const id = textOf(dialog.dialogId)
    return zones.map((zone, position) => ({
      dialogId: zones.length > 1 ? `${id}_${position}` : id,
      businessType: textOf(zone.businessType),
      businessId: textOf(zone.businessId),
      timeMillis: numberIn(dialog.timeMillis) ?? now,
      titleZone: fieldsOf(dialog.titleZone),
      contentZone: zone,
      bottomZone: fieldsOf(dialog.bottomZone),
      jumps: recordsOf(zone.actions),
      clients: dialog.clients,
    }))
  })
}

/** What the service wants to take away, by its dialogs. */
export const strongDialogTargets = (dialogs: unknown): StrongDialogTarget[] => [
  ...recordsOf(dialogs).map(({ dialogId, businessType, businessId }) => ({
    dialogId: textOf(dialogId) || undefined,
    businessType: textOf(businessType) || undefined,
    businessId: textOf(businessId) || undefined,
  })),
  // A dialog of several things became several cards, each with an id of its own.
  ...flattenStrongDialogZones(dialogs).map(({ dialogId }) => ({ dialogId })),
]
