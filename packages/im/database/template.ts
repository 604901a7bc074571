import type { DatabaseTools } from './host'

/** Templates of messages and notices. */
export const template = (_tools: DatabaseTools) => ({})
