import type { DatabaseTools } from '../host'
import { syncFiles } from './syncFiles'
import { transferChanges } from './transferChanges'
import { transferList } from './transferList'

export type * from './records'

/** The transfer list and the entries of synchronised cloud folders. */
export const file = (tools: DatabaseTools) => ({
  ...transferList(tools),
  ...transferChanges(tools),
  ...syncFiles(tools),
})
