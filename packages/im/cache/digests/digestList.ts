import { textOf } from '#common/json'
import { laterChanges } from '#common/laterChanges'
import { logger } from '#common/logger'
import { overtaking } from '#common/overtaking'
import { BaseList } from '#im/client'
import { KWIMCache } from '../cache'
import { IMGroup } from '../groups/group'
import type { Digest, DigestUpdate, GivenSpace, Space } from '../types'
import { IMAiAssistantDigest } from './aiAssistantDigest'
import { type Draft, IMDigest } from './digest'
import { GROUP_ASSISTANT, IMFoldDigest, foldIdOf } from './foldDigest'
import { IMNotifyDigest } from './notifyDigest'
import { placeEntry, placeInOrder, removeEntry, stickPeer } from './order'
import type { AgentRobotEntry, CommonSecretary, GroupLabel } from './records'
import { IMTodoDigest } from './todoDigest'

/** These lead the list, in this order. */
const leading = ['notify_alarm', 'notify_app', 'todo_digest']

const isTodo = (id: string) => id === KWIMCache.getConfig().TODO_CONFIG.id

/** Accounts of one group stand together under its name. */
export const groupNameOf = ({ from }: Digest) => (from && 'group' in from ? textOf(from.group) : '')

/** Every conversation by its id, inside and outside of folds; `digestList` has them as they are displayed. */
export class DigestStore extends BaseList<Digest> {
  readonly stickList = new BaseList<Digest>()
  readonly normalList = new BaseList<Digest>()
  /** Removed by the service before they were loaded. */
  readonly needToRemove = new Set<string>()
  /** Taken off the list at some time: a stored row that was on its way then does not bring them back. */
  readonly onceRemoved = new Set<string>()
  /** How far they had come when the user or the service took them off, for an answer that was on its way. */
  readonly removals = laterChanges<{ id: string; removedVersion?: number }>(({ id }) => id)
  /** What has become of to-dos and notifications, by their entries, while the service was asked how many there are. */
  readonly recounts = overtaking()
  /** Another one after every sign-out. */
  session: object = {}
  /** What came while the user was away could not be had yet: there may be more than the list shows. */
  isBehind = false
  /** The service has said which conversations there are: an empty list is one. */
  isComplete = false
  /** What was begun to be written, by conversation: listed ones and those whose rows are still to come. */
  readonly drafts = new Map<string, Draft>()
  /** The conversation that is open. */
  currentId?: string
  /** When times of day were last written anew. */
  lastUpdateDateTime = Date.now()
  unreadTotalNum = 0
  unreadAiTotalNum = 0
  /** The user's spaces, and as they were given, by their tenants. */
  readonly spaceList = new BaseList<Space>()
  readonly spaceObject = new Map<string, GivenSpace>()
  /** By category code. */
  groupLabels: Record<string, GroupLabel> = {}
  /** The AI secretaries that the user may use, those of the tenant, and the agents' robots. */
  secretaryList: string[] = []
  commonSecretaryList: CommonSecretary[] = []
  robotList: AgentRobotEntry[] = []

  private displayed?: Digest[]

  /** Put together when somebody looks, since a burst of messages moves one entry after the other. */
  get digestList(): Digest[] {
    this.displayed ??= [
      ...leading.flatMap(id => this.get(id) ?? []),
      ...this.stickList.getAll(),
      ...this.normalList.getAll(),
    ]
    return this.displayed
  }

  updateListCache(): void {
    this.displayed = undefined
    KWIMCache.changedList(this)
  }

  /** What the list shows: folds, and the conversations outside of them. */
  override getAll(): Digest[] {
    return this.digestList.filter(
      entry => entry instanceof IMFoldDigest || (entry.from && !entry.parent && !groupNameOf(entry)),
    )
  }

  override getPrev(id: string): Digest | undefined {
    return this.neighbour(id, -1)
  }

  override getNext(id: string): Digest | undefined {
    return this.neighbour(id, 1)
  }

  private neighbour(id: string, step: number): Digest | undefined {
    const entry = this.get(id)
    if (!entry) return
    const list = (entry.parent ?? this).getAll()
    const position = list.indexOf(entry)
    return position < 0 ? undefined : list[position + step]
  }

  /** The entry when it is an ordinary conversation, with versions. */
  getConversation(id: string): IMDigest | undefined {
    const entry = this.get(id)
    return entry instanceof IMDigest ? entry : undefined
  }

  getTodoDigest(): Digest | undefined {
    return this.get(KWIMCache.getConfig().TODO_CONFIG.id)
  }

  getFoldCache(id: string): Digest[] | undefined {
    const entry = this.get(id)
    return entry instanceof IMFoldDigest ? entry.getAll() : undefined
  }

  setBehind(isBehind: boolean): void {
    if (isBehind === this.isBehind && (isBehind || this.isComplete)) return
    this.isBehind = isBehind
    this.isComplete ||= !isBehind
    KWIMCache.changedList(this)
  }

  updateDateTime({ lastUpdateDateTime }: { lastUpdateDateTime?: number }): void {
    this.lastUpdateDateTime = lastUpdateDateTime || this.lastUpdateDateTime
  }

  /** Tells the list of a conversation, known or new. */
  updateCache(update: DigestUpdate): Digest | undefined {
    const { AI, TODO_CONFIG } = KWIMCache.getConfig()
    const id = update.id || (update.type === 'todo' ? TODO_CONFIG.id : '')
    if (!id || (id === AI.id && !AI.on) || this.isRemoved(id, update)) return
    const known = this.get(id)
    const entry = known ?? newEntry(id, update)
    if (entry instanceof IMFoldDigest) return entry
    const draft = known ? undefined : this.drafts.get(id)
    entry.build({ ...(draft && { draft }), ...update, id })
    if (!this.list.has(id)) this.set(id, entry)
    this.updateFoldCache(id)
    this.updateStickCache(id)
    KWIMCache.paced('unread totals', () => KWIMCache.getDigestManager().getUnreadNum())
    return entry
  }

  /** The service has removed the conversation, and the update comes out of its stored row. A new message brings it back. */
  private isRemoved(id: string, { message }: DigestUpdate): boolean {
    if (!this.needToRemove.delete(id) || message) return false
    void KWIMCache.database.digest.deleteDigest({ id })
    logger.info({ message: '不再生成此摘要，且从本地数据库中移除此摘要', extra: { id } })
    return true
  }

  /** Puts the entry into the fold where it belongs, or takes it out. */
  updateFoldCache(id: string): void {
    const entry = this.get(id)
    if (!entry) return
    const name = groupNameOf(entry)
    if (name) this.fold(entry, name)
    else if (entry.from instanceof IMGroup) {
      if (entry.from.groupAssistant) this.fold(entry, GROUP_ASSISTANT)
      else this.unfold(entry)
    }
    this.updateListCache()
  }

  private fold(entry: Digest, name: string): void {
    const id = foldIdOf(name)
    const known = this.get(id)
    const fold = known instanceof IMFoldDigest ? known : new IMFoldDigest()
    entry.parent = fold
    fold.build({ id, name, digest: entry })
    if (fold !== known) this.set(id, fold)
    placeInOrder(this.normalList, id, fold)
  }

  private unfold(entry: Digest): void {
    const fold = this.get(foldIdOf(GROUP_ASSISTANT))
    if (!(fold instanceof IMFoldDigest) || !fold.get(entry.id)) return
    entry.parent = undefined
    logger.info({ message: '删除摘要入口 5', extra: { id: entry.id } })
    this.removeMember(fold, entry.id)
  }

  private removeMember(fold: IMFoldDigest, id: string): void {
    fold.removeCache(id)
    if (fold.length) return
    this.normalList.remove(fold.id)
    this.remove(fold.id)
  }

  /** The time of a fold follows its members. */
  placeFold(fold: IMFoldDigest): void {
    if (this.get(fold.id) !== fold) return
    placeInOrder(this.normalList, fold.id, fold)
    this.updateListCache()
  }

  /** Puts the entry on top of the list or among the others. */
  updateStickCache(id: string, stick?: boolean): void {
    const entry = this.get(id)
    if (!entry?.from || isTodo(id)) return
    stickPeer(entry, stick)
    placeEntry(this, id, entry)
    this.updateListCache()
    entry.parent?.updateStickCache(id)
  }

  resetVersionCache(id: string, minVersion: number, minDateline: number): void {
    try {
      this.getConversation(id)?.resetVersion(minVersion, minDateline)
    } catch (err) {
      logger.error({ message: '摘要版本号重置异常', extra: { err, digestId: id } })
    }
  }

  /** Takes a conversation off the list. The callback hears of one that is not there. */
  removeCache(id: string, { callback }: { callback?: (id: string) => void } = {}): Digest | undefined {
    const entry = this.get(id)
    this.onceRemoved.add(id)
    if (!entry) {
      callback?.(id)
      return
    }
    if (entry instanceof IMFoldDigest) return
    logger.info({ message: '即将移除摘要', extra: { id } })
    void KWIMCache.database.digest.deleteDigest({ id })
    if (entry.parent) this.removeMember(entry.parent, id)
    removeEntry(this, id)
    this.remove(id)
    this.updateListCache()
    KWIMCache.getDigestManager().getUnreadNum()
    return entry
  }

  removeCachedDeletedDIgestIds(): void {
    for (const id of this.needToRemove) {
      logger.info({ message: '移除摘要入口6', extra: { id } })
      this.removeCache(id)
    }
    this.needToRemove.clear()
  }

  /** Forgets the user's conversations. */
  destory(): void {
    this.session = {}
    this.isBehind = this.isComplete = false
    this.unreadTotalNum = this.unreadAiTotalNum = 0
    this.needToRemove.clear()
    this.onceRemoved.clear()
    this.drafts.clear()
    this.clear()
    this.stickList.clear()
    this.normalList.clear()
    this.spaceList.clear()
    this.groupLabels = {}
    this.updateListCache()
  }
}

function newEntry(id: string, { type }: DigestUpdate): Digest {
  if (isTodo(id)) return new IMTodoDigest()
  if (KWIMCache.getConfig().isNotifyMessage(id)) return new IMNotifyDigest()
  return type === 'digitalAiAssistantDigest' ? new IMAiAssistantDigest() : new IMDigest()
}
