import { laterChanges } from '#common/laterChanges'
import type { CategoryPlace, CenterCategory } from '#http/messageCenterRecords'

/** Where the user has put categories, and which he has hidden, since an answer was asked for. */
export const placedCategories = laterChanges<CenterCategory>(({ id }) => id)

export function notePlaces(places: readonly CategoryPlace[]) {
  for (const { id, sortNum, visible } of places) placedCategories.note(id, { sortNum, visible })
}
