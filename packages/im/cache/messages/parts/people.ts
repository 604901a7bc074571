import { KWIMCache } from '../../cache'
import type { IMRoster } from '../../rosters/roster'

export const rostersOf = (ids: (string | null)[]): IMRoster[] =>
  ids.flatMap(id => (id && KWIMCache.getRosterManager().updateCache({ id })) || [])

/** By the Latin spelling of their names. */
export const byName = (one: IMRoster, other: IMRoster): number =>
  one.integrated.localeCompare(other.integrated)
