import { KWIMCache } from '../../cache'
import type { IMRoster } from '../../rosters/roster'

export const rostersOf = (ids: (string | null)[]): IMRoster[] =>
  ids.flatMap(id => (id && KWIMCache.getRosterManager().updateCache({ id })) || [])

const inLatinOrder = new Intl.Collator().compare

/** By the Latin spelling of their names. */
export const byName = (one: IMRoster, other: IMRoster): number =>
  inLatinOrder(one.integrated, other.integrated)

export const isRobot = ({ id }: { id: string }): boolean => id.includes('robot')
