import type { DatabaseTools } from '../host'
import { categories } from './categories'
import { notifications } from './notifications'

export type * from './records'

/** Notifications and their categories. */
export const notify = (tools: DatabaseTools) => ({ ...notifications(tools), ...categories(tools) })
