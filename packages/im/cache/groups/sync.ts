import { notBuiltOperations } from '../notBuilt'
import type { GroupSync } from './records'

export const groupSync = (): GroupSync =>
  notBuiltOperations<GroupSync>('GroupCache', ['initCache', 'getRemote'])
