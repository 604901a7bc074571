import { recordsIn } from '#common/json'
import type { KWIMJIDUtil } from '../jidUtil'

/** A member as the service describes them. */
export interface GroupMember {
  id?: string
  jid?: string
  name?: string
  nickname?: string
  affiliation?: string
  joinDate?: number
  [field: string]: unknown
}

/** A group as the service describes it, with bare ids in place of addresses. */
export interface GroupRecord {
  id: string
  name?: string
  creater: string
  owners?: string[]
  /** Whom a change is about. */
  operhand?: string[] | Record<string, string>
  members?: GroupMember[]
  whiteList?: string[]
  blackList?: string[]
  numberOfMembers?: number
  type?: string
  announcement?: unknown
  [field: string]: unknown
}

export interface GroupTransfer {
  id: string
  members: GroupMember[]
  [field: string]: unknown
}

/** A group or a change of one, as it travels. */
export type WireGroup = Record<string, unknown> & {
  from?: string
  jid?: string
  members?: GroupMember[]
  memberItems?: GroupMember[]
}

const addressLists = ['owners', 'operhand', 'whiteList', 'blackList']

export function groupRecords(jidUtil: KWIMJIDUtil) {
  const idOf = (address: unknown) => jidUtil.getID(address) ?? ''
  /** The address of a group, or of a member inside it. */
  const addressOf = (group: string, member?: string) =>
    jidUtil.buildChatGroupJID(jidUtil.getNode(group), member)

  /** Members of a list, or of a record, which stays one. */
  function idsIn(addresses: object) {
    if (Array.isArray(addresses)) return addresses.map(idOf)
    return Object.fromEntries(Object.entries(addresses).map(([key, address]) => [key, idOf(address)]))
  }

  const withId = <Entry extends { jid?: string }>(entry: Entry): Entry & { id?: string } =>
    entry.jid ? { ...entry, id: idOf(entry.jid) } : entry

  function normalizeGroup(group: WireGroup = {}): GroupRecord {
    const record: GroupRecord = {
      ...group,
      id: idOf(group.from) || idOf(group.jid),
      name: (group.naturalLanguageName || group.roomname || group.name) as string | undefined,
      creater: idOf(group.operator),
    }
    for (const name of addressLists) {
      const addresses = group[name]
      if (addresses && typeof addresses === 'object') record[name] = idsIn(addresses)
    }
    if (group.members) record.members = recordsIn(group.members).map(withId)
    return record
  }

  function normalizeTransfer({ memberItems = [], ...transfer }: WireGroup): GroupTransfer {
    return { ...transfer, id: idOf(transfer.from), members: memberItems.map(withId) }
  }

  return { idOf, addressOf, withId, normalizeGroup, normalizeTransfer }
}

export type GroupRecords = ReturnType<typeof groupRecords>
