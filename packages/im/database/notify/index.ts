import type { DatabaseTools } from '../host'
import { categories } from './categories'
import { notices } from './notices'

export type * from './records'

/** Notices and their categories. */
export const notify = (tools: DatabaseTools) => ({ ...notices(tools), ...categories(tools) })
