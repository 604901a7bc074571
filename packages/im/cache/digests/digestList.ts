import { BaseList, type Callbacks, type ChatType } from '#im/client'
import { notBuilt } from '../notBuilt'
import type { Digest, DigestUpdate, GivenSpace, Space } from '../types'
import { IMDigest } from './digest'

/** A label by which groups are listed. */
export interface GroupLabel {
  id: string
  categoryCode: string
  [field: string]: unknown
}

export interface CommonSecretary {
  staffId: string
  [field: string]: unknown
}

export interface AgentRobotEntry {
  name?: string
  spellName?: string
  initial?: string
  [field: string]: unknown
}

export interface RemovedDigest {
  id: string
  type?: string
  removed?: Digest
  /** What to show instead. */
  target?: Digest
}

/** Every conversation, by its id; the display order is `digestList`. */
export class DigestStore extends BaseList<Digest> {
  readonly stickList = new BaseList<Digest>()
  readonly normalList = new BaseList<Digest>()
  digestList: Digest[] = []
  unreadTotalNum = 0
  unreadAiTotalNum = 0
  readonly spaceList = new BaseList<Space>()
  /** Each space as it was given, by its tenant. */
  spaceObject: Record<string, GivenSpace> = {}
  /** By category code. */
  groupLabels: Record<string, GroupLabel> = {}
  secretaryList: string[] = []
  commonSecretaryList: CommonSecretary[] = []
  robotList: AgentRobotEntry[] = []
  lastUpdateDateTime = 0
  /** Removed by the service before they were loaded. */
  needToRemove = new Map<string, string>()
  /** The conversation that is open. */
  currentId?: string

  /** The entry when it is an ordinary conversation, with versions. */
  getConversation(id: string): IMDigest | undefined {
    const entry = this.get(id)
    return entry instanceof IMDigest ? entry : undefined
  }

  updateCache(update: DigestUpdate): Digest | undefined {
    if (!update.id) return
    const entry = this.get(update.id) ?? this.set(update.id, new IMDigest())
    if (entry instanceof IMDigest) entry.build(update)
    return entry
  }

  async updateGroupLabel(): Promise<Record<string, GroupLabel>> {
    return notBuilt('DigestCache.updateGroupLabel')
  }

  getLabelCate(): Record<string, GroupLabel> {
    return this.groupLabels
  }

  updateDateTime(_time: { lastUpdateDateTime?: number }): void {
    notBuilt('DigestCache.updateDateTime')
  }

  updateListCache(): void {
    notBuilt('DigestCache.updateListCache')
  }

  getFoldCache(_id: string): Digest[] | undefined {
    return notBuilt('DigestCache.getFoldCache')
  }

  updateFoldCache(_id: string): void {
    notBuilt('DigestCache.updateFoldCache')
  }

  getSpace(id: string): Space | undefined {
    return this.spaceList.get(id)
  }

  getSpaceByTenantId(tenantId?: string): GivenSpace | undefined {
    return tenantId ? this.spaceObject[tenantId] : {}
  }

  /** Without a list the page is asked for it. */
  updateSpaceCache(_spaces?: GivenSpace[]): void {
    notBuilt('DigestCache.updateSpaceCache')
  }

  updateNotifyDigest(_account: { oppositeId?: string }): void {
    notBuilt('DigestCache.updateNotifyDigest')
  }

  updateNotifyUnreadNumCache(_id: string, _count: unknown, _force?: boolean): Digest | undefined {
    return notBuilt('DigestCache.updateNotifyUnreadNumCache')
  }

  getAllList(): Digest[] {
    return notBuilt('DigestCache.getAllList')
  }

  getChatList(): Digest[] {
    return notBuilt('DigestCache.getChatList')
  }

  getCustomList(_ids: Record<string, unknown>): Digest[] {
    return notBuilt('DigestCache.getCustomList')
  }

  getPubaccountList(): Digest[] {
    return notBuilt('DigestCache.getPubaccountList')
  }

  getUnreadByLabels(_labelId: string): number {
    return notBuilt('DigestCache.getUnreadByLabels')
  }

  getListByLabel(_labelId: string): Digest[] {
    return notBuilt('DigestCache.getListByLabel')
  }

  isShowPubAccount(_entry: Digest): boolean {
    return notBuilt('DigestCache.isShowPubAccount')
  }

  getUnreadList(): Digest[] {
    return notBuilt('DigestCache.getUnreadList')
  }

  getUnreadListNum(): number {
    return notBuilt('DigestCache.getUnreadListNum')
  }

  /** Counts again after `delay` ms. */
  getUnreadNum(_delay?: number): void {}

  updateSecretaryList(_ids: string[]): void {
    notBuilt('DigestCache.updateSecretaryList')
  }

  updateCommonSecretaryList(_secretaries: CommonSecretary[]): void {
    notBuilt('DigestCache.updateCommonSecretaryList')
  }

  updateRobotList(_robots?: AgentRobotEntry[]): void {
    notBuilt('DigestCache.updateRobotList')
  }

  updateStickCache(_id: string, _stick?: boolean): void {
    notBuilt('DigestCache.updateStickCache')
  }

  removeCachedDeletedDIgestIds(): void {
    notBuilt('DigestCache.removeCachedDeletedDIgestIds')
  }

  removeCache(id: string, _options?: { callback?: (id: string) => void }): Digest | undefined {
    const entry = this.get(id)
    this.remove(id)
    return entry
  }

  resetVersionCache(_id: string, _minVersion: number, _minDateline: number): void {}

  removeRecentDigest(_digest: { id: string; type?: ChatType | string } & Callbacks<RemovedDigest>): void {
    notBuilt('DigestCache.removeRecentDigest')
  }

  getTodoDigest(): Digest | undefined {
    return this.get('todo_digest')
  }

  destory(): void {
    this.clear()
  }
}
