import type { Lull } from '#common/betweenKeys'
import type { Clock } from '#common/clock'
import { KWIMCache } from './cache'

/** How the page hears that something it may be showing has changed. */
export interface ChangeHooks {
  /** A record: a message, a conversation's entry, a group, a person … */
  changed(record: object): void
  /** A list: what it holds, or its order. */
  changedList(list: object): void
}

/** About a frame: sooner nobody could see it. */
const PAUSE = 16
/** While so many messages arrive within its pause, nobody can read along, and drawing would leave no time to type. */
const FLOOD = { messages: 50, pause: 250 }

/** Gathers what changes within a moment, so that a burst draws every record and every list once. */
export class Changes implements ChangeHooks {
  private readonly records = new Set<object>()
  private readonly lists = new Set<object>()
  private readonly putOff = new Map<string, () => void>()
  /** What this flood has brought up to date. */
  private readonly met = new Set<object>()
  private isPlanned = false
  /** When the last messages came, the oldest first. */
  private readonly arrivals: number[] = []

  constructor(
    private readonly clock: Clock,
    private readonly page: ChangeHooks,
    private readonly lull: Lull = run => run(),
  ) {}

  changed(record: object): void {
    this.records.add(record)
    this.plan()
  }

  changedList(list: object): void {
    this.lists.add(list)
    this.plan()
  }

  arrived(): void {
    if (this.arrivals.push(this.clock.now()) > FLOOD.messages) this.arrivals.shift()
  }

  private isFlood(): boolean {
    const since = this.arrivals.at(-FLOOD.messages) ?? -Infinity
    // the system's clock may have been set back meanwhile
    return Math.abs(this.clock.now() - since) < FLOOD.pause
  }

  paced(name: string, work: () => void): void {
    // the latest work is also done last
    this.putOff.delete(name)
    if (!this.isFlood()) return work()
    this.putOff.set(name, work)
    this.plan()
  }

  isDue(record: object): boolean {
    if (!this.isFlood()) this.met.clear()
    else if (this.met.has(record)) return false
    else this.met.add(record)
    return true
  }

  /** What was put off is not done for the next user. */
  forget(): void {
    this.putOff.clear()
    this.met.clear()
  }

  private plan(): void {
    if (this.isPlanned) return
    this.isPlanned = true
    const tell = () => this.tell()
    const wait = this.isFlood() ? FLOOD.pause : PAUSE
    // a flood may have begun meanwhile, or have ended with much to draw
    this.clock.after(wait, () => (wait === FLOOD.pause || this.isFlood() ? this.lull(tell) : tell()))
  }

  /** Sooner than planned: what is drawn after it has it all in it, and is not drawn a second time. */
  tell(): void {
    this.isPlanned = false
    const [records, lists, works] = [[...this.records], [...this.lists], [...this.putOff.values()]]
    this.putOff.clear()
    this.records.clear()
    this.lists.clear()
    for (const record of records) this.page.changed(record)
    for (const list of lists) this.page.changedList(list)
    for (const work of works) work()
  }
}

/** No screen shows how a record is loaded. */
const unseen = new Set(['querying', 'loadedInfo', 'infoLoadedList', 'loadMemberTime', 'dateline'])

/**
 * Changes a record, and says so if it is different then. Screens look records up by merging an id into them: were
 * that a change, they would be drawn again and again.
 */
export function changeRecord<Rec extends object>(record: Rec, change: () => void): void {
  const before = { ...record }
  change()
  for (const name in before) {
    if (record[name] !== before[name] && !unseen.has(name)) return KWIMCache.changed(record)
  }
}
