import type { DatabaseTools } from './host'

/** Application entries of the user. */
export const application = (_tools: DatabaseTools) => ({})
