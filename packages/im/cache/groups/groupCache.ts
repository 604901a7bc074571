import { GroupStore } from './groupList'
import { localGroups } from './localGroups'
import { groupMembers } from './memberLoading'
import { groupChanges } from './operations'
import type { GroupChanges, GroupMembers, GroupSettings, GroupSync, LocalGroups } from './records'
import { groupSettings } from './settings'
import { groupSync } from './sync'

/** All of the user's groups, and what can be done with them. */
export type GroupCache = GroupStore & LocalGroups & GroupMembers & GroupChanges & GroupSettings & GroupSync

export const createGroupCache = (): GroupCache =>
  Object.assign(new GroupStore(), localGroups(), groupMembers(), groupChanges(), groupSettings(), groupSync())
