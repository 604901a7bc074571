import type { DatabaseTools } from './host'

/** Notices and their categories. */
export const notify = (_tools: DatabaseTools) => ({})
