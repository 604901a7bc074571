import { logger } from '#common/logger'

export interface UrgentUpdate {
  id?: string
  packetId?: string
  chatId?: string
  oppositeId?: string
  dingTs?: number
  urgentTs?: number
  senderId?: string
  dingType?: string
  flag?: string
  unreadList?: string[] | string
  readList?: string[] | string
  unreadNum?: number
}

/** A message that somebody is urged to read. */
export class IMUrgentInfo {
  id = ''
  chatId = ''
  dingTs = 0
  senderId = ''
  /** "ding": the user urges others; "beding": the user is urged. */
  dingType: 'ding' | 'beding' | '' = ''
  unreadList: string[] = []
  readList: string[] = []
  unreadNum = 0

  constructor(update?: UrgentUpdate) {
    if (update) this.build(update)
  }

  build(update: UrgentUpdate): void {
    const { unreadList, readList, unreadNum } = update
    const dingType = update.dingType || update.flag
    this.id = update.id || update.packetId || this.id
    this.chatId = update.chatId || update.oppositeId || this.chatId
    this.dingTs = update.dingTs || update.urgentTs || this.dingTs
    this.senderId = update.senderId || this.senderId
    if (dingType === 'ding' || dingType === 'beding') this.dingType = dingType
    if (this.dingType === 'ding') logger.info({ message: '加急消息更新', extra: { ...update } })
    if (Array.isArray(readList)) this.readList = readList
    if (Array.isArray(unreadList)) this.unreadList = unreadList
    this.unreadNum = Array.isArray(unreadList) ? unreadList.length : (unreadNum ?? this.unreadNum)
  }
}
