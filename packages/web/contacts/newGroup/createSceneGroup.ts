import { $eventbus } from '#common/eventbus'
import { logger } from '#common/logger'
import { isError } from '#http'
import { type CreatedGroup, createGroup } from '#http/callbacks/groups'
import { KWIMCache } from '#im/cache'
import { Toast, useUserStore } from '#web/base'
import { type LaunchGroupMember, splitMembers } from './members'
import { type GroupKind } from './useGroupSpace'

/** What the user has asked for. */
export interface GroupPlan {
  kind: GroupKind
  name: string
  spaceId: string
  photo: string
  introduction: string
  isCheckNewMember: boolean
  isPub: boolean
  isSuperGroup: boolean
  members: readonly LaunchGroupMember[]
}

/** Photo, introduction and whether it can be found are for groups of one company. */
const ownFields = ({ kind, photo, introduction, isPub }: GroupPlan) =>
  kind === 'cooperationGroup'
    ? { groupType: 2, public: 1 }
    : {
        groupType: 1,
        groupLogo: /^https?:/i.test(photo) ? photo : '',
        description: introduction,
        public: Number(isPub),
      }

/** Everybody else hears of the group by a message; for its creator it is there at once. */
function keep(group: CreatedGroup) {
  const { imGroupId, gid = '', groupType, qzId = '', ytenantId, name, superFlag } = group
  KWIMCache.getGroupManager().updateCache({
    id: imGroupId,
    gid: String(gid),
    groupType,
    spaceId: String(qzId),
    ytenantId,
    name,
    superFlag,
    strong: true,
  })
  void KWIMCache.database.groupDBManager.updateGroupCate([group])
}

/** Answers whether the group is there now. Without, the user has been told why. */
export async function createSceneGroup(
  plan: GroupPlan,
  { securityKey, autoEnter }: { securityKey: string; autoEnter: boolean },
): Promise<boolean> {
  const { token, sign, member_id } = useUserStore().userInfo
  const group = await createGroup({
    token,
    sign,
    memberId: Number(member_id),
    name: plan.name,
    qz_id: Number(plan.spaceId),
    grade: plan.isCheckNewMember ? 0 : 1,
    superFlag: Number(plan.isSuperGroup),
    securityKey,
    ...ownFields(plan),
    ...splitMembers(plan.members),
  })
  if (isError(group)) {
    const { code, message } = group
    logger.error({ message: '创建群失败', extra: { code, message } })
    Toast({ message, duration: 3500 })
    return false
  }
  const { imGroupId: id, gid, superFlag } = group
  logger.info({ message: '创建群成功', extra: { id, gid, superFlag } })
  keep(group)
  if (autoEnter) void $eventbus.$emit('goToMessage', { id, type: 'groupchat', stick: true })
  return true
}
