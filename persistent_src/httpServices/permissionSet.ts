import { call } from './call'
import { type Id, type EntityScope, type SpaceScope, ofEntity } from './requestParts'

type DocumentScope = SpaceScope & EntityScope

/** Levels: 17 preview, 18 download, 19 change, 20 manage. */
export interface FilePermission {
  id?: Id
  roleId: number
  /** The right comes from the folder of this name. */
  authPositionFlag?: boolean | number
  authPositionName?: string
}

export interface MemberPermission extends FilePermission {
  memberId: Id
  memberName: string
  avatar?: string
  /** What the member falls back to without a right of their own. */
  backupRoleId?: number
  backupFileTitle?: string
}

export interface PermissionChange extends DocumentScope {
  fid: string
  groupId: Id
  authGroup?: { roleId: number; operation: number; id?: Id }
  authMember?: {
    addAuthList?: { roleId: number; authObjectIdList: string[] }[]
    modifyAuthList?: { roleId: number; idList: Id[] }[]
    delAuthList?: Id[]
  }
}

interface GroupDocuments {
  groupId: Id
  /** 1 internal, 2 project, 3 and 4 other groups. */
  groupType?: number
}

const scopeOf = ({ qzId, entityType }: DocumentScope) => ({ signed: true, qzId, ...ofEntity({ entityType }) })

/** Who may do what with the documents of a group. */
export const permissionSet = {
  getGroupAuthList: ({ fid, roleIdList, ...scope }: DocumentScope & { fid: string; roleIdList: number[] }) =>
    call.get<{ authGroup?: FilePermission; authMemberList?: MemberPermission[] }>(
      '/sorrel-ec-file/rest/pc/auth/group/list',
      { fid, roleIdList },
      scopeOf(scope),
    ),

  /** Those who may always manage a file: owner, administrators and creator. */
  getManagerOnAuthTarget: ({ fid, groupId, ...scope }: DocumentScope & { fid: string; groupId: Id }) =>
    call.get<{ list?: { memberId: Id; name: string; affiliation: string }[] }>(
      '/sorrel-ec-file/rest/pc/auth/group/managerOnAuthTarget',
      { fid, groupId },
      scopeOf(scope),
    ),

  getGroupDocDefaultPermis: ({ groupId, groupType, ...scope }: DocumentScope & GroupDocuments) =>
    call.get<{ defaultRoleId: number }>(
      '/sorrel-ec-file/rest/pc/auth/group/getGroupDefaultRole',
      { qzId: scope.qzId, groupId: String(groupId), groupType },
      scopeOf(scope),
    ),

  setGroupDocDefaultPermis: (body: SpaceScope & GroupDocuments & { roleId: number }) =>
    call.post('/sorrel-ec-file/rest/pc/auth/group/saveGroupDefaultRole', body, {
      signed: true,
      qzId: body.qzId,
    }),

  setMemberFileAuth: (body: PermissionChange) =>
    call.post('/sorrel-ec-file/rest/pc/auth/group', body, scopeOf(body)),
}
