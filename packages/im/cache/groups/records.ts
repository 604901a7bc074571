import type { Callbacks } from '#im/client'
import type { GroupList, GroupRecord } from '#im/client'
import type { FoundGroup, StoredGroup } from '#im/database'
import type { IMGroup } from './group'
import type { IMGroupMember } from './groupMember'

/** A stored group in a list. Its kind is a number of the service, or the name that its id gives. */
export type ListedGroup = Omit<StoredGroup, 'groupType'> & {
  groupType: string | number | null | undefined
  /** The time of its newest message. */
  lastMessageDateline: number
}

/** Why a group was found: by its own name, or by its members. */
interface Match {
  searchType?: string
  containMemberName?: string
}

/** A group that was found, as the cache has it or else as it is stored. */
export type FoundLocalGroup = Match &
  (
    | IMGroup
    | (Omit<FoundGroup, 'groupType' | 'members' | 'containMemberName'> & {
        groupType?: string
        members: unknown
        loadDB: true
        lastMessageDateline: number
      })
  )

export interface LocalGroups {
  /** Those with members whose kind is unknown or not among `kinds`. */
  filterGroups(rows: StoredGroup[], kinds: (string | number)[]): ListedGroup[]
  /** Those that belong neither to a space nor to a project. */
  getGroups(): Promise<ListedGroup[]>
  /** The ordinary ones, which are of no kind. */
  getCommonGroupList(): Promise<ListedGroup[]>
  getProjects(): Promise<ListedGroup[]>
  /** The labels that groups have. */
  getGroupLabels(): Promise<string[]>
  /** The groups of the user's spaces, by a part of their name or a member's. They hold all of `memberIds`. */
  queryInnerGroups(keyword: string, memberIds: string[]): Promise<FoundLocalGroup[]>
  /** All other groups. */
  queryCommonGroups(keyword: string, memberIds: string[]): Promise<FoundLocalGroup[]>
}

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
export interface GroupChanges {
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
  getQRCodeCode: Change<{ groupid: string; userid?: string }, unknown>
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
  setAdmins: Change<{ adminIds: string[]; assignAdminTime?: number }>
  cancelAdmins: Change<{ adminIds: string[] }>
}

/** What the members of a group may do. Nothing happens for a group that is not cached. */
export interface GroupSettings {
  setSafeModel: Change<unknown, void>
  cancelSafeModel: Change<unknown, void>
  setMemAtAll: Change<unknown, void>
  cancelMemAtAll: Change<unknown, void>
  /** `success` hears whether the members are hidden from each other now. */
  setIsolateMode: Change<{ private: boolean }, unknown>
  addToBackList: Change<{ mems: string[] }, unknown>
  removeFromBlackList: Change<{ mems: string[] }, unknown>
  switchBanned: Change<{ open: boolean }, unknown>
}

export interface GroupMembers {
  /** From the local table when they are all there, else from the service. `strong` always asks the service. */
  getGroupMembers(
    options: { id?: string; to?: string; strong?: boolean } & Callbacks<MemberResult | IMGroup>,
  ): Promise<void>
  getRemoteMember(group: IMGroup, options: Callbacks<IMGroup>, isAgain?: boolean): void
}

export interface GroupSync {
  initCache(options: {
    remoteLoaded?: (answer: GroupList, since: number) => void
    error?: Callbacks['error']
  }): Promise<void>
  getRemote(options?: { timeStamp?: number } & Callbacks<GroupList>): void
}

export type { GroupList, GroupRecord }
