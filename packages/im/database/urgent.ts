import type { DatabaseTools } from './host'

/** State of urgent messages. */
export const urgent = (_tools: DatabaseTools) => ({})
