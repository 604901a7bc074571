import { BaseList } from '#im/client'
import { notBuilt } from '../notBuilt'
import type { Announcement, GroupUpdate, MemberUpdate, Space } from '../types'
import type { IMGroupMember } from './groupMember'

/** A group, and the list of its members by their ids. The first who joined stands first. */
export class IMGroup extends BaseList<IMGroupMember> {
  id = ''
  name = ''
  description = ''
  photo = ''
  spellName = ''
  initial = ''
  integrated = ''
  nameColor = ''
  /** The names of up to five other members. */
  memberName = ''
  numberOfMembers = 0
  maxUsers = 500
  creater?: string
  dateline = 0
  lastMessageDateline = 0
  public = false
  grade = false
  superFlag = 0
  assistantSkill?: object
  gid?: string
  /** "group", "cooperation", "project" or the beginning of the id. */
  groupType?: string
  groupTypeNum?: number
  groupLabelId?: string
  spaceId?: string
  ytenantId?: string
  businessId?: string
  space?: Space
  spaceName = ''
  whiteList: string[] = []
  blackList: string[] = []
  /** The whole group is muted. */
  banned = false
  /** The user may not speak. */
  isBanned = false
  memberAtAll = false
  safeModel = false
  isPrivate = false
  collected = false
  announcement?: Announcement
  robotNum = 0
  manualCustomer = 'end'
  mute = false
  stick = false
  groupAssistant = false
  owner?: IMGroupMember
  administrator?: BaseList<IMGroupMember>
  messageVersionWhenJoin?: number
  /** The members are all there. */
  loadedMember = false
  loadMemberTime = 0
  loadedInfo = false
  querying = false
  infoLoadedList: ((group: IMGroup) => void)[] = []
  groupName?: string
  groupLogo?: string
  containMemberName?: string
  searchType?: string

  async build(update: GroupUpdate = {}): Promise<void> {
    const { members: _members, length: _length, ...fields } = update as GroupUpdate & { length?: number }
    Object.assign(this, fields)
  }

  getBanned(): void {
    notBuilt('IMGroup.getBanned')
  }

  async applyGroupInfoAndNotifyDigest(_info: GroupUpdate): Promise<void> {
    notBuilt('IMGroup.applyGroupInfoAndNotifyDigest')
  }

  async initInfo(_options?: Pick<GroupUpdate, 'force' | 'infoLoaded' | 'sync'>): Promise<void> {}

  /** What to call a group without a name. */
  getJointName(): string {
    return notBuilt('IMGroup.getJointName')
  }

  getSpaceId(): string {
    return notBuilt('IMGroup.getSpaceId')
  }

  getGid(): string {
    return notBuilt('IMGroup.getGid')
  }

  isInnerGroup(): boolean {
    return this.groupType === 'group'
  }

  isCoopGroup(): boolean {
    return this.groupType === 'cooperation'
  }

  isProjectGroup(): boolean {
    return this.groupType === 'project'
  }

  getGroupTypeForSelect(): string {
    return notBuilt('IMGroup.getGroupTypeForSelect')
  }

  isMyselfAdmin(): boolean {
    return notBuilt('IMGroup.isMyselfAdmin')
  }

  isMyselfOwner(): boolean {
    return notBuilt('IMGroup.isMyselfOwner')
  }

  cancelAdmins(_ids: string[]): void {
    notBuilt('IMGroup.cancelAdmins')
  }

  setAdmins(_ids: string[], _time?: number): void {
    notBuilt('IMGroup.setAdmins')
  }

  updateMemberList(_change: {
    members?: readonly MemberUpdate[] | Record<string, MemberUpdate>
    loadDB?: boolean
    removeMember?: { id: string }
  }): void {
    notBuilt('IMGroup.updateMemberList')
  }

  syncInfo(_update: GroupUpdate): void {
    notBuilt('IMGroup.syncInfo')
  }

  getProfileInfo(_update: GroupUpdate): void {
    notBuilt('IMGroup.getProfileInfo')
  }

  getPhotoUrl(): string {
    return this.photo
  }

  getAttributes(): void {
    notBuilt('IMGroup.getAttributes')
  }

  getAffiliation(id: string): string | undefined {
    return this.get(id)?.affiliation
  }

  removeMember(_id: string): void {
    notBuilt('IMGroup.removeMember')
  }

  clearMemberCache(): void {
    notBuilt('IMGroup.clearMemberCache')
  }

  setSpace(_space?: Space): void {
    notBuilt('IMGroup.setSpace')
  }

  setMaxUser(_change: { maxUsers?: number }): void {
    notBuilt('IMGroup.setMaxUser')
  }

  setPartBaseInfo(_info: Record<string, unknown>): void {
    notBuilt('IMGroup.setPartBaseInfo')
  }

  setAssistantSkill(_change: { assistantSkill?: object }): void {
    notBuilt('IMGroup.setAssistantSkill')
  }
}
