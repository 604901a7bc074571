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
    Object.assign(this, update)
  }
}
