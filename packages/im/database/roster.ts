import type { DatabaseTools } from './host'

/** The contact roster and friends. */
export const roster = (_tools: DatabaseTools) => ({})
