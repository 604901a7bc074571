import type { IMRoster } from '../../rosters/roster'

export interface ReplyInfoUpdate {
  id?: string
  packetId?: string
  ts?: number
  /** Addresses of those who have answered. */
  replyMem?: string[]
  selfReply?: boolean | number
  total?: number
}

/** Who has answered a mention with the quick reply. */
export class IMReplyInfo {
  id = ''
  ts = 0
  atMembers: IMRoster[] = []
  selfReply = false
  total = 0

  constructor(update?: ReplyInfoUpdate) {
    if (update) this.build(update)
  }

  build(update: ReplyInfoUpdate): void {
    Object.assign(this, update)
  }
}
