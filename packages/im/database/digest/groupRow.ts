/*
 * Translates between a group record and its flat `groupInfo` row. On the way in, the announcement
 * is spread over columns and the lists become JSON text; on the way out, both are put together
 * again and four flags become booleans. `superLarge` and `roomSetting` stay as stored, so a reader
 * has to convert them itself.
 */
import { fieldsOf } from '#common/json'
import type { DatabaseTools } from '../host'
import { getGroupName, getSpellName } from '../tableNames'
import type { GroupInfoRecord, StoredGroup, StoredGroupRecord } from './records'

/** What the group business service knows of the group is not in it, and stays empty until that service is asked. */
export function toGroupInfoRow(group: GroupInfoRecord, tools: Pick<DatabaseTools, 'getUserID' | 'spelling'>) {
  const announcement = fieldsOf(group.announcement)
  // An empty name is replaced too. The spelling columns below are made from this result, so they
  // also fit a generated name.
  const name = group.name || getGroupName(group.members, tools)
  return {
    id: group.id,
    jid: group.jid,
    maxUsers: group.maxUsers,
    numberOfMembers: group.numberOfMembers,
    ts: group.ts,
    robotNum: group.robotNum,
    memberAtAll: group.memberAtAll,
    safeModel: group.safeModel,
    superLarge: group.superLarge,
    banned: group.banned,
    collected: group.collected,
    announceContent: announcement.content,
    announceCreator: announcement.creator,
    announceTs: announcement.ts,
    operateUser: announcement.operateUser || '',
    showTop: announcement.showTop,
    photo: group.photo || '',
    creater: group.creater || '',
    manualCustomer: group.manualCustomer || '',
    members: JSON.stringify(group.members),
    whiteList: JSON.stringify(group.whiteList),
    blackList: JSON.stringify(group.blackList),
    roomSetting: jsonOfRecord(group.roomSetting),
    name,
    ...getSpellName({ name }, tools),
  }
}

/**
 * Null stays null and does not become the text `null`. Text passes unchanged, so a string given
 * here must already be JSON or empty.
 */
const jsonOfRecord = (value: unknown) => (typeof value === 'object' ? value && JSON.stringify(value) : value)

/** Throws for a column that holds broken JSON. */
export const fromGroupInfoRow = (row: StoredGroup): StoredGroupRecord => ({
  ...row,
  members: parsed(row.members),
  blackList: parsed(row.blackList),
  whiteList: parsed(row.whiteList),
  announcement: {
    content: row.announceContent || '',
    creator: row.announceCreator || '',
    ts: row.announceTs || 0,
    showTop: row.showTop || 0,
    operateUser: row.operateUser || '',
  },
  memberAtAll: Boolean(row.memberAtAll),
  banned: Boolean(row.banned),
  safeModel: Boolean(row.safeModel),
  collected: Boolean(row.collected),
})

/**
 * An empty or null column gives null, where `JSON.parse('')` would throw.
 */
const parsed = <List>(json: string | null) => JSON.parse(json || 'null') as List | null
