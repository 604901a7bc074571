import { BaseList } from '#im/client'
import type { StoredGroup, StoredGroupRecord } from '#im/database'
import { notBuilt } from '../notBuilt'
import type { GroupUpdate, MemberUpdate } from '../types'
import { IMGroup } from './group'
import type { FoundLocalGroup, ListedGroup } from './records'

/** Here `getAll` reads the local table: a group is cached only once somebody has asked for it. */
const CachedGroups = BaseList as new () => Omit<BaseList<IMGroup>, 'getAll'>

/** The groups, by their ids: looked up in memory, then in the local table. */
export class GroupStore extends CachedGroups {
  /** By the id that the business services know. */
  readonly mapList = new Map<string, IMGroup>()
  leftRooms: string[] = []

  async getById(_id: string): Promise<IMGroup | undefined> {
    return notBuilt('GroupCache.getById')
  }

  async getGroupInfo(_id: string): Promise<Partial<StoredGroupRecord>> {
    return notBuilt('GroupCache.getGroupInfo')
  }

  /** Every stored group. */
  async getAll(): Promise<StoredGroup[]> {
    return notBuilt('GroupCache.getAll')
  }

  updateCache(update: GroupUpdate): IMGroup | undefined {
    if (!update.id) return
    const group = this.get(update.id) ?? this.set(update.id, new IMGroup())
    void group?.build(update)
    return group
  }

  /** Done when the group's information is there. */
  async syncUpdateCache(_update: GroupUpdate): Promise<IMGroup | undefined> {
    return notBuilt('GroupCache.syncUpdateCache')
  }

  async getGroupByGid(_gid: string): Promise<IMGroup | Partial<StoredGroupRecord> | undefined> {
    return notBuilt('GroupCache.getGroupByGid')
  }

  updateReadStatus(_group: IMGroup, _hasChanged: boolean): void {
    notBuilt('GroupCache.updateReadStatus')
  }

  async getGroupLabels(): Promise<string[]> {
    return notBuilt('GroupCache.getGroupLabels')
  }

  filterGroups(_rows: StoredGroup[], _kinds: (string | number)[]): ListedGroup[] {
    return notBuilt('GroupCache.filterGroups')
  }

  async getGroups(): Promise<ListedGroup[]> {
    return notBuilt('GroupCache.getGroups')
  }

  async getCommonGroupList(): Promise<ListedGroup[]> {
    return notBuilt('GroupCache.getCommonGroupList')
  }

  async getProjects(): Promise<ListedGroup[]> {
    return notBuilt('GroupCache.getProjects')
  }

  async queryInnerGroups(_keyword: string, _memberIds: string[]): Promise<FoundLocalGroup[]> {
    return notBuilt('GroupCache.queryInnerGroups')
  }

  async queryCommonGroups(_keyword: string, _memberIds: string[]): Promise<FoundLocalGroup[]> {
    return notBuilt('GroupCache.queryCommonGroups')
  }

  removeCache(id: string): void {
    this.remove(id)
  }

  /** A name made of those of the members. */
  getJoinName(_group: { members?: readonly MemberUpdate[] }): string {
    return notBuilt('GroupCache.getJoinName')
  }

  /** Somebody was removed: a member, or the user. */
  KickedOutByGroup(_change: { from: string; to?: string }): IMGroup | undefined {
    return notBuilt('GroupCache.KickedOutByGroup')
  }

  destory(): void {
    this.leftRooms = []
    this.clear()
  }
}
