import { GroupStore } from './groupList'
import { groupOperations } from './operations'
import { groupSync } from './sync'

/** All of the user's groups, and what can be done with them. */
export type GroupCache = ReturnType<typeof createGroupCache>

export const createGroupCache = () => Object.assign(new GroupStore(), groupOperations(), groupSync())
