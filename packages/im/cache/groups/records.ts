import type { Callbacks } from '#im/client'
import type { GroupList, GroupRecord } from '#im/client'
import type { FoundGroup, StoredGroupRecord } from '#im/database'
import type { IMGroup } from './group'
import type { IMGroupMember } from './groupMember'

/** A stored group in a list, with the time of its newest message. */
export type ListedGroup = StoredGroupRecord & { lastMessageDateline: number }

export type FoundLocalGroup = (IMGroup | FoundGroup) & { searchType?: string }

/** The members as the local table or the group itself gives them. */
export interface MemberResult {
  id: string
  array: IMGroupMember[]
  list: Map<string, IMGroupMember>
  owner?: IMGroupMember
}

/** A request of the business service that takes the place of the IM service's. */
type Request = (options: object) => void

export interface GroupRequest {
  /** The group's id. */
  to?: string
  id?: string
  /** Goes to the service as it is. */
  sign?: string
  token?: string
  qz_id?: string
  gid?: string
  isGeneralGroup?: boolean
  handleFun?: Request
}

type Change<Fields = unknown, Result = IMGroup> = (options: GroupRequest & Fields & Callbacks<Result>) => void

/** What the user does to a group. The cache changes when the service has answered. */
export interface GroupOperations {
  setSafeModel: Change
  cancelSafeModel: Change
  setMemAtAll: Change
  cancelMemAtAll: Change
  setIsolateMode: Change<{ private: boolean }, unknown>
  addToBackList: Change<{ mems: string[] }, unknown>
  removeFromBlackList: Change<{ mems: string[] }, unknown>
  switchBanned: Change<{ open: boolean }, unknown>
  createChatGroup: Change<{
    name?: string
    photo?: string
    description?: string
    public?: boolean
    grade?: boolean
    members?: string[]
  }>
  joinChatGroup: Change<{ id: string }>
  transferChatGroup: Change<{ newOwner: string }>
  dismissChatGroup: Change<unknown, string>
  modifyChatGroupInfo: Change<{
    name: string
    photo?: string
    description?: string
    public?: boolean
    grade?: boolean
    members?: string[]
  }>
  getQRCodeCode: (options: { groupid: string; userid?: string } & Callbacks) => void
  modifyGroupNickName: Change<{ nickName: string; isOwner?: boolean }, string>
  assignmentAdministrator: Change<{ adminIds: string[] }, object>
  cancelAdministrator: Change<{ adminIds: string[] }, object>
  setGroupAnnouncement: Change<{ content: string }>
  topPublishAnnounce: Change<{ content: string; showTop: number | boolean }>
  topAnnounce: Change
  cancelTopAnnounce: Change
  queryAnnouncePage: Change<{ page: number; pageSize: number }, unknown>
  delAnnounce: Change<{ announceId: string }>
  addAnnounce: Change<{ content: string; showTop: number | boolean }>
  updAnnounce: Change<{ content: string; showTop: number | boolean; atAllUser?: boolean }>
  kickGroupMember: Change<{ member: string }>
  exitChatGroup: Change<{ complete?: () => void }, string>
  /** In the cache alone. */
  setAdmins: (
    options: { id: string; adminIds: string[]; assignAdminTime?: number } & Callbacks<IMGroup>,
  ) => void
  cancelAdmins: (options: { id: string; adminIds: string[] } & Callbacks<IMGroup>) => void
  getGroupMembers: (
    options: { id?: string; to?: string; strong?: boolean } & Callbacks<MemberResult | IMGroup>,
  ) => void
  getRemoteMember: (group: IMGroup, options: Callbacks<IMGroup>) => void
}

export interface GroupSync {
  initCache(options: { remoteLoaded?: (answer: GroupList) => void; error?: Callbacks['error'] }): void
  getRemote(options?: { timeStamp?: number } & Callbacks<GroupList>): void
}

export type { GroupList, GroupRecord }
