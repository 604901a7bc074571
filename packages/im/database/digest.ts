import type { DatabaseTools } from './host'

/** Conversation summaries, groups and their members, public accounts, followed members. */
export const digest = (_tools: DatabaseTools) => ({})
