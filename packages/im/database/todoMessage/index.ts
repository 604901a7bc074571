import type { DatabaseTools } from '../host'
import { categories } from './categories'
import { initiatedCategories } from './initiatedCategories'
import { items } from './items'

export type * from './records'

/** To-do items, and the categories of the to-do centre. */
export const todoMessage = (tools: DatabaseTools) => ({
  ...items(tools),
  ...categories(tools),
  ...initiatedCategories(tools),
})
