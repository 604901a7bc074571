import type { DatabaseTools } from './host'

/** Chat messages and what belongs to them. */
export const message = (_tools: DatabaseTools) => ({})
