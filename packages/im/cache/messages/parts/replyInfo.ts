import { KWIMCache } from '../../cache'
import type { IMRoster } from '../../rosters/roster'
import { rostersOf } from './people'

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
  /** The user first. */
  atMembers: IMRoster[] = []
  selfReply = false
  total = 0

  constructor(update?: ReplyInfoUpdate) {
    if (update) this.build(update)
  }

  /** Figures that are no newer than the present ones change nothing. */
  build({ id, packetId, ts = 0, replyMem = [], selfReply, total }: ReplyInfoUpdate): void {
    this.id ||= id || packetId || ''
    if (ts <= this.ts) return
    const me = KWIMCache.chat.getUserID()
    const others = replyMem
      .map(address => KWIMCache.chat.getJIDUtil().getID(address))
      .filter(member => member && member !== me)
    this.ts = ts
    this.selfReply = typeof selfReply === 'boolean' ? selfReply : this.selfReply || Boolean(selfReply)
    this.atMembers = rostersOf(this.selfReply ? [me, ...others] : others)
    this.total = total ?? this.total
  }
}
