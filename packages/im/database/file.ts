import type { DatabaseTools } from './host'

/** The transfer list and the entries of synchronised cloud folders. */
export const file = (_tools: DatabaseTools) => ({})
