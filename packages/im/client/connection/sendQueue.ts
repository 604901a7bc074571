import type { Clock } from '#common/clock'
import type { JumpPacket } from '../frame'
import { OPCODE } from '../opcode'
import type { KWIMConfiguration, ReplyCallback } from '../types'

export interface QueueEntry {
  packet: JumpPacket
  callback?: ReplyCallback
  data?: unknown
  /** In whose name it leaves. */
  user?: string
  /** Its place among all that was ever added. */
  place?: number
  /** Messages: how often it was sent again, and when it was sent last. */
  retryTimes?: number
  lastSendTime?: number
  /** Receipts: equal for those that say the same. */
  receipt?: string
}

const messageOpcodes = [OPCODE.USER_MESSAGE, OPCODE.CHATGROUP_MESSAGE, OPCODE.PUBACCOUNT_MESSAGE].map(
  ({ SEND }) => SEND,
)

const fieldsOf = ({ packet }: QueueEntry) => (packet.content ?? {}) as Record<string, unknown>

const isMessage = (entry: QueueEntry) =>
  messageOpcodes.includes(entry.packet.opcode) && Boolean(fieldsOf(entry).id)

function receiptKey(entry: QueueEntry): string | undefined {
  if (entry.packet.opcode !== OPCODE.RECEIPTS.SEND || !entry.packet.content) return
  const { id, state, sessionVersion } = fieldsOf(entry)
  return `${String(id)}_${String(state)}_${String(sessionVersion)}`
}

/**
 * Lets packets go one by one, at the server's pace. A message stays until it is acknowledged or has been sent
 * five times; everything else leaves when it is sent.
 */
export class SendQueue {
  private readonly entries: QueueEntry[] = []
  private lastSendTime = 0
  private added = 0
  private cancelStep = () => {}

  constructor(
    private readonly clock: Clock,
    private readonly pace: Pick<
      KWIMConfiguration,
      'SENDINTERVAL' | 'SENDINTERVAL_RETRAY' | 'SEND_RETRAY_TIMES'
    >,
    private readonly handOver: (entry: QueueEntry) => void,
  ) {}

  /** Adds a packet, unless it is a receipt that waits here already. */
  add(entry: QueueEntry): void {
    const receipt = receiptKey(entry)
    if (receipt && this.entries.some(other => other.receipt === receipt)) return
    entry.receipt = receipt
    entry.place = this.added++
    this.entries.push(entry)
    this.step()
  }

  /** Over a new link everything leaves in the order in which it was written, whatever was tried over the old one. */
  startAgain(): void {
    this.entries.sort((one, other) => one.place! - other.place!)
    for (const entry of this.entries) entry.lastSendTime = undefined
  }

  /** Whether the message still waits to be sent for the first time. */
  isQueued(id: string): boolean {
    return this.entries.some(entry => entry.retryTimes === undefined && fieldsOf(entry).id === id)
  }

  /** Takes out what carries the id of an acknowledged message. */
  remove(id: string): void {
    for (let position = this.entries.length - 1; position >= 0; position--) {
      if (fieldsOf(this.entries[position]!).id === id) this.entries.splice(position, 1)
    }
  }

  /** Sends the first packet that is due, and plans the next step for as long as anything waits. */
  private step(): void {
    this.cancelStep()
    if (!this.entries.length) return
    const wait = this.pace.SENDINTERVAL - Math.abs(this.clock.now() - this.lastSendTime)
    this.cancelStep = this.clock.after(wait > 0 ? wait : this.pace.SENDINTERVAL, () => this.step())
    if (wait > 0) return
    const entry = this.entries.find(one => this.isDue(one))
    if (entry) this.sendNow(entry)
    if (!this.entries.length) this.cancelStep()
  }

  private isDue({ lastSendTime }: QueueEntry): boolean {
    if (lastSendTime === undefined) return true
    return Math.abs(this.clock.now() - lastSendTime) > this.pace.SENDINTERVAL_RETRAY
  }

  private sendNow(entry: QueueEntry): void {
    this.entries.splice(this.entries.indexOf(entry), 1)
    this.lastSendTime = this.clock.now()
    if (isMessage(entry)) {
      entry.retryTimes = entry.retryTimes === undefined ? 0 : entry.retryTimes + 1
      entry.lastSendTime = this.lastSendTime
      if (entry.retryTimes < this.pace.SEND_RETRAY_TIMES) this.entries.push(entry)
    }
    this.handOver(entry)
  }
}
