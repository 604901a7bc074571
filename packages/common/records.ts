/**
 * Records that travel between the rooms of the client and belong to one further right. Each is declared as
 * far as others read it; the owner's class fits into it.
 */

/** A person, group, public account or assistant that one can write to. `type` is the kind of conversation. */
export interface Conversation {
  id: string
  type: string
}

export interface Message {
  id: string
  /** The conversation's other side. */
  oppositeId?: string
  type?: string
  contentType?: number
  content?: unknown
  customData?: unknown
  /** When it was sent. */
  dateline?: number
}

/** A category of the conversation list: one of the client's own, or a group that the user put together. */
export interface ConversationCategory {
  id: string
  name: string
  code?: string | number
  /** 1 for the client's own. */
  preset?: number
  /** 1 stands in the tab bar. */
  show?: number
  sort?: number
  /** The conversations of a group. */
  chatList?: CategoryMember[]
}

export interface CategoryMember {
  /** Id and kind of the conversation. */
  businessId: string
  businessType: string
  /** What the editor knew of it; kept for other clients. */
  isAssistant?: boolean
  gid?: string
  name?: string
  groupLabel?: string
  superFlag?: unknown
  sceneGroupLabel?: string
}

/** The phone's answer to a question that a sensitive action asked there. */
export interface TwoFactorAuthResult {
  action: 'CONFIRMED' | 'REJECTED' | 'RECEIVED' | 'KICKOUT'
  reqId: string
}

export interface Group {
  id: string
  name?: string
}

export interface Robot {
  robotId?: string
  name?: string
}

/** A notice that the service pushes; its fields depend on its kind, and whoever reads one checks it. */
export type Push = Readonly<Record<string, unknown>>

/** The record inside a push that tells what changed. */
export type Attributes = Readonly<Record<string, unknown>>

/** A space of the user's: a company, with the tenant that its data belongs to. */
export interface SpaceRecord {
  id: string
  name: string
  plovikType?: unknown
  /** The user's role there; a child space has none. */
  qz_role_type?: unknown
  tenantId: string
  /** What the choice of a space adds: the user's identities there, and whether it wants a second factor. */
  identityList?: SpaceIdentity[]
  identity?: string
  doubleCheckFlag?: boolean
}

export interface SpaceIdentity {
  id: string
  name?: string
  /** 1 for the one in use. */
  current?: number
  userType?: number
  userTypeName?: string
}

/** What a member is doing. Shown with the end time, if there is one. */
export interface MemberWorkStatus {
  memberId: string
  icon?: string
  description?: string
  /** Epoch milliseconds. */
  endTime?: number
  [field: string]: unknown
}
