import { flagIn, numberIn, readFields, textOf } from '#common/json'
import { KWIMCache } from '../cache'
import type { Announcement, GroupUpdate } from '../types'
import type { IMGroup } from './group'

const texts = ['name', 'description', 'spellName', 'photo'] as const
/** Once known, they are never taken back. */
const facts = ['creater', 'gid', 'groupLabelId', 'spaceId', 'ytenantId', 'businessId'] as const
const flags = ['loadedMember', 'banned', 'memberAtAll', 'loadedInfo', 'safeModel'] as const
const lists = ['whiteList', 'blackList'] as const

/** 0 and false mean no, and so does what is neither number nor flag. */
const truthIn = (value: unknown) =>
  flagIn(value) ?? (numberIn(value) === undefined ? undefined : Number(value) !== 0)

/** What a group is: once it is loaded, only a strong update changes that. */
export function describeGroup(group: IMGroup, update: GroupUpdate): void {
  const given = update as Record<string, unknown>
  for (const name of texts) {
    const text = given[name]
    if (typeof text === 'string') group[name] = text
  }
  for (const name of facts) group[name] = textOf(given[name]) || group[name]
  for (const name of flags) group[name] = flagIn(given[name]) ?? group[name]
  for (const name of lists) {
    const ids = given[name]
    if (Array.isArray(ids)) group[name] = ids as string[]
  }
  group.initial = textOf(given.initial) || group.initial
  group.integrated = textOf(given.integrated) || group.integrated
  group.announcement = (update.announcement as Announcement | undefined) || group.announcement
  group.numberOfMembers = numberIn(update.numberOfMembers) ?? group.numberOfMembers
  group.maxUsers = numberIn(update.maxUsers) ?? group.maxUsers
  group.superFlag = numberIn(Number(update.superFlag ?? Number.NaN)) ?? group.superFlag
  group.dateline = update.ts || update.dateline || group.dateline
  group.loadMemberTime = Math.max(numberIn(update.loadMemberTime) ?? 0, group.loadMemberTime)
  group.lastMessageDateline = Math.max(update.lastMessageDateline ?? 0, group.lastMessageDateline)
  group.public ||= update.public === true
  group.grade ||= update.grade === true
  group.collected = truthIn(update.collected) ?? group.collected
  group.groupTypeNum = numberIn(update.groupType) || group.groupTypeNum
  group.groupType = KWIMCache.getConfig().ENTITY_GROUP_TYPE[Number(update.groupType)] ?? group.groupType
  group.getAttributes()
  group.updateMemberList(update)
}

/** What changes while a group is open. Every update may say it. */
export function readFlags(group: IMGroup, update: GroupUpdate): void {
  group.robotNum = numberIn(update.robotNum) ?? group.robotNum
  group.manualCustomer = update.manualCustomer || group.manualCustomer
  group.isPrivate = privacyIn(update.roomSetting) ?? group.isPrivate
  group.assistantSkill = group.superFlag ? update.assistantSkill || group.assistantSkill : undefined
}

/** Some senders give a text. */
function privacyIn(settings: unknown): boolean | undefined {
  const { isPrivate } = readFields(settings)
  return typeof isPrivate === 'string' ? isPrivate === 'true' : flagIn(isPrivate)
}
