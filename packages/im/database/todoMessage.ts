import type { DatabaseTools } from './host'

/** To-do items and their categories. */
export const todoMessage = (_tools: DatabaseTools) => ({})
