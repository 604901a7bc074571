import { computed } from 'vue'
import { isError, serviceApi } from '#http'
import type { GroupChange } from '#http/group'
import { logger } from '#common/logger'
import { KWIMCache } from '#im/cache'
import type { IMGroup } from '#im/cache/groups/group'
import { ask } from '#im/client'
import { follow } from '#web/base'
import { takeOverDetails } from '../group/groupDetails'
import { groupRequest } from '../group/groupRequest'
import { useGroupSettings } from '../group/useGroupSettings'

/** A rule of a group: a switch, or the way to a page of its own. */
export interface GroupSettingRow {
  title: string
  notice?: string
  text?: string
  page?: 'banned' | 'upgrade'
  switchOn?: boolean
  /** Asks for the other state. The switch follows the group. */
  turn?: () => Promise<unknown>
}

async function update(group: IMGroup, change: Pick<GroupChange, 'grade' | 'public'>) {
  const { token, gid, qz_id: space } = groupRequest(group)
  // The token stays out of this object, which is logged on the next line, and joins it in the call
  // itself.
  const request = { ...change, qzId: Number(space), imGroupId: group.id, gid }
  logger.info({ message: '更新群设置信息请求参数', extra: { request } })
  const reply = await serviceApi.group.updateGroupInfo({ ...request, token })
  if (isError(reply)) {
    logger.error({ message: '更新群设置信息失败', extra: { reply } })
    // Thrown on, so that the promise of `turn` rejects and its caller learns that the switch did
    // not move.
    throw reply
  }
  logger.info({ message: '更新后从服务器获取的数据', extra: { reply } })
  KWIMCache.getGroupManager().changes.note(group.id)
  // The reply is merged into the cached group; an empty one changes to `{}` and so brings no
  // details.
  takeOverDetails(group, reply ?? {})
}

/** The rules that the user may see or change. `maxUser`: how many members the group can apply for. */
export function useGroupManagementRows(entity: () => IMGroup, maxUser: () => number) {
  const { isOwner, isInnerGroup, isProjectGroup, isCompanyGroup } = useGroupSettings(entity)
  const groups = KWIMCache.getGroupManager()

  // `turn` closes over the values read here, so a row asks for the opposite of the state that it
  // was built with.
  return computed(() => {
    const group = follow(entity())
    const { id, banned, memberAtAll, grade, public: isPublic, isPrivate } = group
    const rows: (GroupSettingRow & { isShown: boolean })[] = [
      {
        title: '设置群内禁言',
        isShown: isOwner.value,
        text: banned ? '状态：开启' : '状态：关闭',
        page: 'banned',
      },
      {
        title: '仅群主和管理员可@所有人',
        isShown: isOwner.value,
        notice: '开启后，仅群主和管理员可发送@所有人消息',
        switchOn: !memberAtAll,
        // The switch is the reverse of the field: with `memberAtAll` true it shows off, and
        // turning it on calls `cancelMemAtAll`.
        turn: () => ask(memberAtAll ? groups.cancelMemAtAll : groups.setMemAtAll, { id }),
      },
      {
        title: '群人数升级申请',
        isShown: isOwner.value && isCompanyGroup.value && group.maxUsers < maxUser(),
        page: 'upgrade',
      },
      {
        title: '新成员进入验证',
        isShown: isCompanyGroup.value,
        switchOn: grade,
        turn: () => update(group, { grade: grade ? 1 : 0 }),
      },
      {
        title: '是否公开',
        isShown: isInnerGroup.value,
        notice: '开启后可以在内部群搜索中搜到',
        switchOn: isPublic,
        // Sends the wanted state as a number: a public group sends 0, a hidden one 1.
        turn: () => update(group, { public: isPublic ? 0 : 1 }),
      },
      {
        title: '隔离模式',
        isShown: isOwner.value && !isProjectGroup.value && !isInnerGroup.value,
        notice: '开启后，群内成员无法互相查看信息',
        switchOn: isPrivate,
        turn: () => ask(groups.setIsolateMode, { id, private: !isPrivate }),
      },
    ]
    return rows.filter(({ isShown }) => isShown)
  })
}
