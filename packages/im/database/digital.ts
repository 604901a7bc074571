import type { DatabaseTools } from './host'

/** Digital staff. */
export const digital = (_tools: DatabaseTools) => ({})
