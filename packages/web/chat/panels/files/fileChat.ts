import { getImFileType } from '#common/fileKinds'
import { type Fields, textOf } from '#common/json'
import { vuexBridge } from '#common/vuexBridge'
import type { Peer } from '#im/cache'
import { IMGroup } from '#im/cache/groups/group'
import type { PanelChat } from '../panel'

/** The conversation whose files are shown, as the document service knows it. */
export interface FileChat extends Omit<PanelChat, 'canSendMsg'> {
  group?: IMGroup
  /** Groups of a space have a library with folders; all other conversations the files that were sent there. */
  hasLibrary: boolean
  isProject: boolean
  /** Empty for what has no library. */
  groupId: string
  spaceId: string
  tenantId?: string
}

export function fileChatOf(chat: Omit<PanelChat, 'canSendMsg'>): FileChat {
  const group = chat.entity instanceof IMGroup ? chat.entity : undefined
  const isProject = group?.isProjectGroup() ?? false
  const hasLibrary = group?.isTenantGroup() ?? false
  return {
    ...chat,
    group,
    hasLibrary,
    isProject,
    groupId: (isProject ? group?.businessId : group?.getGid()) ?? '',
    spaceId: (hasLibrary && group?.getSpaceId()) || textOf(vuexBridge.getLogonUser()?.qz_id),
    tenantId: group?.ytenantId,
  }
}

export const isManager = ({ group }: FileChat): boolean => group?.isManagedByMyself() ?? false

const entityOf = (entity?: Peer) =>
  entity && { id: entity.id, groupType: entity instanceof IMGroup ? entity.groupType || 'group' : undefined }

/** A file of the conversation, as the pages of the document service are told of it. */
export const onlineRecord = (file: Fields, chat: FileChat): Fields => ({
  ...file,
  groupId: chat.group?.isInnerGroup() ? chat.groupId : undefined,
  entityType: chat.hasLibrary ? 1 : 2,
  qzId: chat.spaceId,
  isChat: !chat.group,
  entity: entityOf(chat.entity),
  imFileType: getImFileType(chat.group ? { groupType: chat.group.groupType } : { type: 'roster' }),
})
