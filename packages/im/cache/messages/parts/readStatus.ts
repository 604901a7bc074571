import { logger } from '#common/logger'
import { KWIMCache } from '../../cache'
import { IMGroup } from '../../groups/group'
import type { IMRoster } from '../../rosters/roster'
import type { Peer } from '../../types'
import { isRobot } from '#common/ids'
import { byName } from './people'

export interface ReadStatusUpdate {
  id?: string
  packetId?: string
  from?: Peer
  /** 1: everybody is mentioned, 2: some members. */
  statRead?: number
  readCount?: number
  occupantCount?: number
  list?: (IMRoster | undefined)[]
  readMem?: (IMRoster | undefined)[]
}

const EVERYBODY = 1

const isOther = (roster?: IMRoster): roster is IMRoster =>
  Boolean(roster) && !isRobot(roster!.id) && roster!.id !== KWIMCache.chat.getUserID()

/** Who has read a group message that mentions somebody. */
export class IMReadStatus {
  id = ''
  from?: Peer
  statRead = 2
  readCount = 0
  unReadCount = 0
  occupantCount = 0
  readList: IMRoster[] = []
  /** The mentioned members; nobody by name when everybody is. */
  private mentioned: IMRoster[] = []

  constructor(update?: ReadStatusUpdate) {
    if (update) this.build(update)
  }

  /** Who should read it. Groups are large, and this is seldom looked at: it is made when it is. */
  get list(): IMRoster[] {
    if (this.statRead !== EVERYBODY) return this.mentioned
    const members = this.from instanceof IMGroup ? this.from.map(({ roster }) => roster) : []
    return members.filter(isOther).sort(byName)
  }

  get unReadList(): IMRoster[] {
    const readers = new Set(this.readList.map(({ id }) => id))
    return this.list.filter(({ id }) => !readers.has(id)).sort(byName)
  }

  build(update: ReadStatusUpdate): void {
    this.id ||= update.id || update.packetId || ''
    this.from = update.from ?? this.from ?? KWIMCache.getMessageManager().get(this.id)?.opposite
    this.statRead = update.statRead || this.statRead
    if (this.statRead === EVERYBODY) this.countEverybody(update)
    else this.countMentioned(update)
  }

  private countEverybody({ readCount, readMem }: ReadStatusUpdate): void {
    // the service counts the sender, too
    if (readCount != null) this.readCount = Math.max(readCount - 1, 0)
    if (readMem) {
      this.readList = readMem.filter(isOther)
      this.readCount = this.readList.length
    }
    if (!(this.from instanceof IMGroup)) return
    const { id, numberOfMembers, robotNum, length } = this.from
    if (!length) logger.warn({ message: 'ReadStatus list获取异常', extra: { id } })
    if (!numberOfMembers) return
    this.unReadCount = Math.max(numberOfMembers - robotNum - 1 - this.readCount, 0)
    const { readCount: read, unReadCount } = this
    const extra = { id: this.id, groupId: id, unReadCount, numberOfMembers, robotNum, readCount: read }
    logger.info({ message: '消息已读状态统计', extra })
  }

  private countMentioned({ occupantCount, readCount, list, readMem }: ReadStatusUpdate): void {
    this.occupantCount = occupantCount ?? this.occupantCount
    this.readCount = readCount ?? this.readCount
    this.unReadCount = Math.max(this.occupantCount - this.readCount, 0)
    if (list) this.mentioned = list.flatMap(roster => roster ?? [])
    if (readMem) this.readList = readMem.flatMap(roster => roster ?? []).sort(byName)
  }
}
