import type { Row } from '#constant/dbSchema'

/** A stored row. Its key is never null. */
type Stored<Columns> = Columns & { id: string }

/** A conversation as the service, a message or the cache describes it. */
export interface ConversationRecord {
  /** The other member, the group or the public account. Without it nothing is stored. */
  id: string
  jid?: string
  /** "chat", "groupchat", "pubaccount" or a special kind. */
  type?: string
  /** "exists" or "remove". */
  state?: string
  /** The last message, as text or as a record. */
  lastMsg?: unknown
  /** The same message, parsed; only its time is read. */
  lastMessage?: unknown
  contentType?: number
  lastContactTime?: number
  dateline?: number
  sessionVersion?: number
  readedVersion?: number
  contactReadedVersion?: number
  rosterId?: string
  /** Message id → session version. */
  unreadNotVisibleMsgIds?: object
}

/** `lastMessage` and `unreadNotVisibleMsgIds` are JSON text. */
export type StoredConversation = Stored<Row<'digest'>>

/** A group as the IM service describes it. */
export interface GroupInfoRecord {
  id: string
  jid?: string
  name?: string
  maxUsers?: number
  numberOfMembers?: number
  robotNum?: number
  ts?: number
  memberAtAll?: boolean | number
  safeModel?: boolean | number
  superLarge?: boolean | number
  banned?: boolean | number
  collected?: boolean | number
  /** {`content`, `creator`, `ts`, `showTop`, `operateUser`} */
  announcement?: unknown
  photo?: string
  creater?: string
  manualCustomer?: string
  members?: readonly object[]
  whiteList?: object
  blackList?: object
  roomSetting?: unknown
}

/** Lists and `roomSetting` are JSON text. */
export type StoredGroup = Stored<Row<'groupInfo'>>

export interface Announcement {
  content: string
  creator: string
  ts: number
  showTop: number
  operateUser: string
}

type GroupFlag = 'memberAtAll' | 'banned' | 'safeModel' | 'collected'
type GroupList = 'members' | 'blackList' | 'whiteList'

/** A stored group as it is used. What is not known of a list is null. */
export type StoredGroupRecord = Omit<StoredGroup, GroupFlag | GroupList> &
  Record<GroupFlag, boolean> & {
    members: (GroupMemberRecord & { id?: string })[] | null
    blackList: string[] | null
    whiteList: string[] | null
    announcement: Announcement
  }

export interface GroupMemberRecord {
  /** The member's address, which begins with the id. */
  jid?: string
  /** The id of a member without an address. */
  member_id?: string | number
  name?: string
  nickname?: string
  /** "owner", "admin", "member"; "none" for robots. */
  affiliation?: string
  assignAdminTime?: number
  dateline?: number
  joinDate?: number
  hidden?: boolean | number
  photo?: string
  avatar?: string
  role?: string
}

export type StoredGroupMember = Stored<Row<'groupMember'>>

export interface FoundGroup extends Pick<
  StoredGroup,
  'id' | 'name' | 'numberOfMembers' | 'groupType' | 'members' | 'superFlag'
> {
  /** A member for whom the group was found. */
  containMemberName: string | null
}

export interface PubaccountRecord {
  id: string
  jid?: string
  name?: string
  type?: number | string
  group?: string
  messageModel?: number
  noRemind?: boolean | number
  photo?: string
  ts?: number
  menu?: unknown
}

export type StoredPubaccount = Stored<Row<'pubaccount'>> & { group: string }

export interface FollowedMember {
  memberId: string | number
  userName?: string
  avatar?: string
}
