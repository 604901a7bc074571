import { recordsIn } from '#common/json'
import { imService } from '../requests/imService'
import { operation } from '../requests/operation'
import type { KWIMChat } from '../types'
import { isStringAndNotEmpty } from '../valueChecks'
import type { GroupRecord, GroupRecords, WireGroup } from './records'

/** So many groups are asked for at once. */
const BATCH = 200

/** What the user's groups are, or how they have changed. */
export interface GroupList {
  /** New and changed groups. */
  roomItems?: GroupRecord[]
  roomNames?: string[]
  /** The groups that the user no longer belongs to. */
  leftRooms?: string[]
  otherIncRooms?: string[]
  completed?: boolean
  /** The server's time. The next request asks for what has changed since then. */
  ts?: number
}

interface WireGroupList extends Omit<GroupList, 'roomItems'> {
  roomItems?: WireGroup[]
}

const positive = (value: number | undefined, otherwise: number) => (value && value > 0 ? value : otherwise)

export function groupList(chat: KWIMChat, { idOf, addressOf, normalizeGroup }: GroupRecords) {
  const { http, own, withToken } = imService(chat)

  /** Groups that an answer only names. What arrives first stands first. */
  async function fetchRoomItemsBatch(names: string[], membersLimit: number) {
    const ids = names.map(idOf)
    const batches = Array.from({ length: Math.ceil(ids.length / BATCH) }, (_, index) =>
      ids.slice(index * BATCH, (index + 1) * BATCH),
    )
    const answers: WireGroupList[] = []
    const ends = await Promise.allSettled(
      batches.map(async rooms => {
        const body = { rooms, membersLimit }
        answers.push(await http.post<WireGroupList>(own`room/items/batch`, body, withToken()))
      }),
    )
    const failures = ends.flatMap(end => (end.status === 'rejected' ? [end.reason as unknown] : []))
    if (failures.length) throw new AggregateError(failures)
    return {
      roomItems: answers.flatMap(answer => answer.roomItems ?? []),
      leftRooms: answers.flatMap(answer => answer.leftRooms ?? []),
      ts: Math.max(0, ...answers.map(answer => answer.ts ?? 0)),
    }
  }

  function read(answer: WireGroupList): GroupList {
    return {
      ...answer,
      roomItems: recordsIn(answer.roomItems).map(normalizeGroup),
      roomNames: (answer.roomNames ?? []).map(idOf),
      leftRooms: (answer.leftRooms ?? []).map(idOf),
    }
  }

  async function loadAll(membersLimit: number): Promise<GroupList> {
    const answer = await http.post<WireGroupList>(own`room/items/batch`, { first: true }, withToken())
    if (!answer) return {}
    if (answer.completed || !answer.roomNames?.length) return read(answer)
    const { roomItems, ts } = await fetchRoomItemsBatch(answer.roomNames, membersLimit)
    return read({ ...answer, roomItems, leftRooms: [], ts })
  }

  async function loadChanges(timestamp: number, membersLimit: number): Promise<GroupList> {
    const query = withToken({ timestamp, membersLimit })
    const answer = await http.get<WireGroupList>(own`room/increAndLeave`, query)
    if (!answer) return {}
    if (!answer.otherIncRooms?.length) return read(answer)
    const others = await fetchRoomItemsBatch(answer.otherIncRooms, membersLimit)
    return read({
      ...answer,
      roomItems: [...(answer.roomItems ?? []), ...others.roomItems],
      leftRooms: [...(answer.leftRooms ?? []), ...others.leftRooms],
      ts: others.ts,
    })
  }

  return {
    getChatGroups: operation((options: { startDate?: number; membersLimit?: number }) => {
      const startDate = positive(options.startDate, 0)
      const membersLimit = positive(options.membersLimit, chat.getConfig().GROUP.MEMBERSLIMIT)
      return startDate ? loadChanges(startDate, membersLimit) : loadAll(membersLimit)
    }),
    getChatGroupInfo: operation(({ id, membersLimit }: { id: string; membersLimit?: number }) => {
      if (!isStringAndNotEmpty(id)) return
      const limit = positive(membersLimit, chat.getConfig().GROUP.MEMBERSLIMIT)
      const query = withToken({ membersLimit: limit, mucId: addressOf(id) })
      return http.get<WireGroup>(own`room/info`, query).then(normalizeGroup)
    }),
  }
}
