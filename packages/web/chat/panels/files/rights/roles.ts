import type { FileChat } from '../fileChat'

/** What members may do with a document. */
export const PermissionRole = {
  ONLY_REVIEW_17: 17,
  ONLY_DOWNLOAD_18: 18,
  UPDATE_DOWNLOAD_19: 19,
  CAN_MANAGE_20: 20,
} as const

/** Stands among the levels of a row: its own right goes. */
export const REMOVE = 3

const descriptions: Record<number, string> = {
  [PermissionRole.ONLY_REVIEW_17]: '仅可预览',
  [PermissionRole.ONLY_DOWNLOAD_18]: '仅可下载',
  [PermissionRole.UPDATE_DOWNLOAD_19]: '可更新/下载',
  [PermissionRole.CAN_MANAGE_20]: '可管理',
  [REMOVE]: '移除',
}

export const getRoleDescription = (roleId: unknown): string => descriptions[Number(roleId)] ?? '仅可预览'

/** Those that can be given, the widest first. */
export const offeredRoles = [
  { roleId: PermissionRole.UPDATE_DOWNLOAD_19, tip: '可预览/下载/编辑/链接分享/复制/重命名' },
  { roleId: PermissionRole.ONLY_DOWNLOAD_18, tip: '可预览/下载/链接分享/复制' },
  { roleId: PermissionRole.ONLY_REVIEW_17, tip: '可预览/链接分享' },
]

const groupTypes: Record<string, number> = {
  innerGroupMember: 1,
  projectGroupMember: 2,
  generalGroupMember: 3,
}

/** The kind of a group, as the rights on documents name it. */
export const toDocGroupType = ({ group }: Pick<FileChat, 'group'>): number | undefined =>
  groupTypes[group?.getGroupTypeForSelect() ?? '']
