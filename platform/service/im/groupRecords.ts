import type { Addresses } from './addresses'
import type { Announcement, Group, GroupMember, Groups } from './groups'

/** Groups and their members as clients are told of them. */
export class GroupRecords {
  constructor(
    private readonly groups: Groups,
    private readonly addresses: Addresses,
    readonly nameOf: (member: string) => string,
  ) {}

  member = (entry: GroupMember) => ({
    jid: this.addresses.user(entry.member),
    name: this.nameOf(entry.member),
    affiliation: entry.affiliation,
    nickname: entry.nickname,
    joinDate: entry.joined,
    messageVersionWhenJoin: entry.joinVersion,
  })

  announcement = (entry: Announcement) => ({ ...entry, creator: this.addresses.user(entry.creator) })

  /** With the first members alone where there are many. */
  group(group: Group, membersLimit = 20) {
    const members = this.groups.members(group.id)
    const { announcement, whiteList = [], blackList = [], isPrivate, ...settings } = group.settings
    return {
      jid: this.addresses.group(group.id),
      name: group.name,
      naturalLanguageName: group.name,
      photo: group.photo,
      description: group.description,
      operator: this.addresses.user(group.owner),
      numberOfMembers: members.length,
      maxUsers: settings.maxUsers ?? 500,
      creationdate: group.created,
      ts: group.changed,
      banned: settings.banned ?? false,
      memberAtAll: settings.memberAtAll ?? true,
      safeModel: settings.safeModel ?? false,
      public: settings.public ?? false,
      grade: settings.grade ?? false,
      superFlag: Number(settings.superFlag ?? false),
      roomSetting: { isPrivate: isPrivate ?? false },
      whiteList: whiteList.map(id => this.addresses.user(id)),
      blackList: blackList.map(id => this.addresses.user(id)),
      ...(announcement && { announcement: this.announcement(announcement) }),
      members: members.slice(0, membersLimit).map(this.member),
    }
  }
}
