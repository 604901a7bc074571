import { fromJson } from '#common/json'
import { logger } from '#common/logger'
import type { FoundGroup, StoredGroup } from '#im/database'
import { KWIMCache } from '../cache'
import { kindOfId } from './kind'
import type { FoundLocalGroup, ListedGroup, LocalGroups } from './records'

const byLastMessage = (one: { lastMessageDateline: number }, other: { lastMessageDateline: number }) =>
  other.lastMessageDateline - one.lastMessageDateline

const hasMembers = ({ numberOfMembers }: { numberOfMembers: number | null }) => Boolean(numberOfMembers)

const listed = (row: StoredGroup, groupType: ListedGroup['groupType']): ListedGroup => ({
  ...row,
  groupType,
  lastMessageDateline: KWIMCache.getGroupManager().get(row.id)?.lastMessageDateline ?? 0,
})

/** The stored kind is a number; the id may name a kind within it, which counts more. */
function kindOf({ id, groupType }: StoredGroup): ListedGroup['groupType'] {
  const kind = kindOfId(id)
  return kind === 'project' ? kind : groupType || kind
}

const notCooperations = [1, 3, 'group', 'project']
const notCommon = [...notCooperations, 2, 'cooperation']

/** Lists of the stored groups, whether they are cached or not. */
export function localGroups(): LocalGroups {
  const groups = () => KWIMCache.getGroupManager()

  const listWithout = async (kinds: (string | number)[], failure: string) => {
    try {
      return groups()
        .filterGroups(await groups().getAll(), kinds)
        .toSorted(byLastMessage)
    } catch (err) {
      logger.error({ message: failure, extra: { err } })
      return []
    }
  }

  /** A cached group takes the name of the member for whom it was found. */
  function found(row: FoundGroup, memberIds: string[]): FoundLocalGroup {
    const { containMemberName, groupType, members } = row
    const isNamed = !memberIds.length && !containMemberName
    const match = {
      containMemberName: isNamed ? undefined : (containMemberName ?? undefined),
      searchType: isNamed ? 'matchName' : 'containMember',
    }
    const cached = groups().get(row.id)
    if (cached) return Object.assign(cached, match)
    const kind = KWIMCache.getConfig().ENTITY_GROUP_TYPE[groupType ?? '']
    const list = fromJson(members ?? '')
    return { ...row, ...match, members: list, groupType: kind, loadDB: true, lastMessageDateline: 0 }
  }

  const searched = (rows: FoundGroup[] | undefined, memberIds: string[]) =>
    (rows ?? [])
      .filter(hasMembers)
      .map(row => found(row, memberIds))
      .toSorted(byLastMessage)

  return {
    filterGroups: (rows, kinds) =>
      rows.filter(hasMembers).flatMap(row => {
        const kind = kindOf(row)
        return kind && kinds.includes(kind) ? [] : listed(row, kind)
      }),

    getGroups: () => listWithout(notCooperations, '获取协作群失败'),

    getCommonGroupList: () => listWithout(notCommon, '获取普通群列表失败'),

    async getProjects() {
      const rows = (await groups().getAll()).filter(hasMembers)
      return rows
        .map(row => listed(row, kindOf(row)))
        .filter(({ groupType }) => groupType === 3 || groupType === 'project')
        .toSorted(byLastMessage)
    },

    async getGroupLabels() {
      try {
        const rows = await KWIMCache.database.groupDBManager.getGroupLabel()
        return rows.flatMap(({ groupLabelId }) => groupLabelId || [])
      } catch (err) {
        logger.warn({ message: '读取本地群标签失败', extra: { err } })
        return []
      }
    },

    async queryInnerGroups(keyword, memberIds) {
      const search = { keyword, memberIds }
      return searched(
        await KWIMCache.database.digest.searchInnerGroupsByKeywordAndMemberIds(search),
        memberIds,
      )
    },

    async queryCommonGroups(keyword, memberIds) {
      const search = { keyword, memberIds }
      return searched(
        await KWIMCache.database.digest.searchCommonGroupsByKeywordAndMemberIds(search),
        memberIds,
      )
    },
  }
}
