import type { DatabaseTools } from './host'

/** Robots of a conversation. */
export const robot = (_tools: DatabaseTools) => ({})
