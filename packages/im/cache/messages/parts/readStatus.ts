import type { IMRoster } from '../../rosters/roster'
import type { Peer } from '../../types'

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

/** Who has read a group message that mentions somebody. */
export class IMReadStatus {
  id = ''
  from?: Peer
  statRead = 2
  readCount = 0
  unReadCount = 0
  occupantCount = 0
  list: IMRoster[] = []
  readList: IMRoster[] = []
  unReadList: IMRoster[] = []

  constructor(update?: ReadStatusUpdate) {
    if (update) this.build(update)
  }

  build(update: ReadStatusUpdate): void {
    Object.assign(this, update)
  }
}
