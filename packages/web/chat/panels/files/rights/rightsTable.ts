import type { FilePermission, MemberPermission, PermissionChange } from '#http/permissionSet'
import { PermissionRole, REMOVE } from './roles'

/** A line of the table: the managers together, the group, or a member. */
export interface RightsRow {
  /** The managers have "owner", the group "group", members their ids. */
  key: string
  kind: 'owner' | 'group' | 'member'
  name: string
  avatar?: string
  /** `REMOVE` for a right that is to go. */
  roleId: number
  /** As the service has it; one that was added here has none. */
  stored?: FilePermission & Partial<MemberPermission>
  /** The user has chosen a level. */
  isChanged: boolean
  /** By the row's own menu: it no longer says where the right came from. */
  isOwnChoice: boolean
}

export const ownerRow = (): RightsRow => ({
  key: 'owner',
  kind: 'owner',
  name: '群主、群管理员、文件创建者',
  roleId: PermissionRole.CAN_MANAGE_20,
  isChanged: false,
  isOwnChoice: false,
})

export const storedRow = (
  kind: 'group' | 'member',
  name: string,
  stored: NonNullable<RightsRow['stored']>,
): RightsRow => ({
  key: kind === 'group' ? kind : String(stored.memberId),
  kind,
  name,
  avatar: stored.avatar,
  roleId: Number(stored.roleId),
  stored,
  isChanged: false,
  isOwnChoice: false,
})

export const addedRow = (memberId: string, name: string, avatar: string | undefined, roleId: number) => ({
  key: memberId,
  kind: 'member' as const,
  name,
  avatar,
  roleId,
  isChanged: true,
  isOwnChoice: false,
})

export const isInherited = ({ stored }: RightsRow) => Boolean(stored?.authPositionFlag)

/** A member's own right can go; one that comes from above can only be changed. */
export const isRemovable = (row: RightsRow) => row.kind === 'member' && !isInherited(row)

export interface RightsChanges {
  added: RightsRow[]
  modified: RightsRow[]
  removed: RightsRow[]
}

/** What is to be sent. An addition that was taken back is nothing. */
export function changesIn(rows: readonly RightsRow[]): RightsChanges {
  const changed = rows.filter(({ isChanged }) => isChanged)
  const isRemoved = ({ roleId }: RightsRow) => roleId === REMOVE
  return {
    added: changed.filter(row => !row.stored && !isRemoved(row)),
    modified: changed.filter(row => row.stored && !isRemoved(row)),
    removed: changed.filter(row => row.stored && isRemoved(row)),
  }
}

/** Level → what has it, in the order of the first of each level. */
function byRole<Value>(rows: readonly RightsRow[], valueOf: (row: RightsRow) => Value) {
  const levels = new Map<number, Value[]>()
  for (const row of rows) levels.set(row.roleId, [...(levels.get(row.roleId) ?? []), valueOf(row)])
  return [...levels]
}

/** Whoever had a right from above gets one of his own. */
export function requestOf({
  added,
  modified,
  removed,
}: RightsChanges): Pick<PermissionChange, 'authGroup' | 'authMember'> {
  const group = modified.find(({ kind }) => kind === 'group')
  const members = modified.filter(({ kind }) => kind === 'member')
  const given = byRole([...members.filter(isInherited), ...added], ({ key }) => key)
  const changed = byRole(
    members.filter(row => !isInherited(row)),
    ({ stored }) => stored!.id!,
  )
  const authMember = {
    ...(given.length && {
      addAuthList: given.map(([roleId, authObjectIdList]) => ({ roleId, authObjectIdList })),
    }),
    ...(changed.length && { modifyAuthList: changed.map(([roleId, idList]) => ({ roleId, idList })) }),
    ...(removed.length && { delAuthList: removed.map(({ stored }) => stored!.id!) }),
  }
  return {
    ...(group && {
      authGroup: isInherited(group)
        ? { roleId: group.roleId, operation: 1 }
        : { roleId: group.roleId, operation: 2, id: group.stored!.id },
    }),
    ...(Object.keys(authMember).length && { authMember }),
  }
}
