import { BaseList } from '#im/client'
import { KWIMCache } from '../cache'
import type { Digest } from '../types'
import { isMuted, placeEntry, removeEntry, stickPeer } from './order'

/** The fold of the groups that the user put aside. */
export const GROUP_ASSISTANT = '群助手'

export const foldIdOf = (name: string) => encodeURIComponent(name)

/** A burst of messages costs one count. */
const PAUSE = 100

export interface FoldUpdate {
  id?: string
  name?: string
  /** A member. */
  digest: Digest
}

/** Several entries under one row. */
export class IMFoldDigest extends BaseList<Digest> {
  readonly type = 'fold'
  id = ''
  name = ''
  /** Members on top of the list, and the others. */
  readonly stickList = new BaseList<Digest>()
  readonly normalList = new BaseList<Digest>()
  digestList: Digest[] = []
  unreadNum = 0
  /** Members with something unread. */
  unreadItem = 0
  /** The member with the newest message. */
  recent?: Digest
  digest = ''
  highlight = ''
  dateline = 0
  sortTime = 0
  /** How new the newest member was when the fold was last opened. */
  readDateline = 0
  declare from?: undefined
  declare parent?: undefined
  declare message?: undefined

  private cancelCount?: () => void

  /** Nothing is counted yet. */
  init(): void {
    this.unreadNum = 0
    this.unreadItem = 0
    this.dateline = 0
    this.recent = undefined
    this.digest = ''
    this.highlight = ''
  }

  build({ id, name, digest }: FoldUpdate): void {
    this.id ||= id ?? ''
    this.name = name ?? this.name
    this.updateCache({ digest })
  }

  updateCache({ digest }: { digest: Digest }): void {
    if (!this.list.has(digest.id)) this.set(digest.id, digest)
    this.updateStickCache(digest.id)
    this.dateline = Math.max(this.dateline, digest.dateline)
    this.sortTime = this.dateline
    this.getUnreadNum()
  }

  updateListCache(): void {
    this.digestList = [...this.stickList.getAll(), ...this.normalList.getAll()]
    KWIMCache.changedList(this)
  }

  /** The members in their order. */
  override getAll(): Digest[] {
    return this.digestList
  }

  /** The user has opened the fold: its number comes back with the next message. */
  resetReadedVersion(): void {
    if (!this.recent) return
    this.readDateline = this.recent.dateline
    this.unreadNum = 0
    KWIMCache.changed(this)
  }

  /** Counts again in a moment. */
  getUnreadNum(): void {
    this.cancelCount?.()
    this.cancelCount = KWIMCache.clock.after(PAUSE, () => this.count())
  }

  updateStickCache(id: string, stick?: boolean): void {
    const member = this.get(id)
    if (!member) return
    stickPeer(member, stick)
    placeEntry(this, id, member)
    this.updateListCache()
  }

  removeCache(id: string): Digest | undefined {
    const member = this.get(id)
    if (!member) return
    removeEntry(this, id)
    this.remove(id)
    this.updateListCache()
    this.getUnreadNum()
    return member
  }

  private count(): void {
    this.init()
    const countsMuted = this.name === GROUP_ASSISTANT
    for (const member of this.digestList) {
      const { from, parent, unreadNum, dateline } = member
      if (from && parent && unreadNum && (countsMuted || !isMuted(member))) {
        this.unreadItem++
        this.unreadNum += unreadNum
      }
      if (!this.recent || dateline >= this.recent.dateline) this.recent = member
    }
    const { recent } = this
    if (recent) {
      this.digest = recent.digest
      this.highlight = recent.highlight
      this.dateline = recent.dateline
    }
    if (this.dateline <= this.readDateline) this.unreadNum = this.unreadItem = 0
    this.sortTime = this.dateline
    KWIMCache.getDigestManager().placeFold(this)
    KWIMCache.changed(this)
  }
}
