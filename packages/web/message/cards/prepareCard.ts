import { type Fields, fieldsOf, numberIn, readFields, recordsOf } from '#common/json'
import type { CardView } from '#im/client'
import type { CardViewProps } from './records'
import { ownUserId } from './runCardButton'

/** A card has a handful of views. What a broken or hostile one has beyond that would only keep the page busy. */
const mostViews = 100
const mostButtons = 3

/** Views for named people alone; buttons have another rule. */
export const isViewForMe = ({ fields: { authUsers } }: CardView): boolean =>
  !authUsers || (Array.isArray(authUsers) && authUsers.includes(ownUserId()))

/** The views as they are drawn: each button knows whether it begins a run of them. */
export const placeViews = (views: readonly CardView[] = []): CardViewProps['content'][] =>
  views.slice(0, mostViews).map((view, index) => {
    const above = views[index - 1]?.type
    return { ...view, top: above === undefined ? 'none' : above === 'buttonView' ? 'isBtn' : 'notBtn' }
  })

/** The first of those that the user may see. Nobody in particular means everybody. */
export const buttonsForMe = (bottomZone: unknown): Fields[] =>
  recordsOf(fieldsOf(bottomZone).buttons)
    .filter(
      ({ authUsers }) => !Array.isArray(authUsers) || !authUsers.length || authUsers.includes(ownUserId()),
    )
    .slice(0, mostButtons)

/** What stands above the views: a title, the message that is answered, or a picture. */
export const headOf = (card: Fields): { type?: number; zone: Fields; isThere: boolean } => {
  const zone = readFields(card.titleZone)
  const type = numberIn(zone.type)
  return { type, zone, isThere: [0, 2, 3].includes(type ?? -1) || Boolean(zone.cover) }
}
