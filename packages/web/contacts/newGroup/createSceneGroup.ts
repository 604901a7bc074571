import { $eventbus } from '#common/eventbus'
import { logger } from '#common/logger'
import { isError } from '#http'
import { type CreatedGroup, createGroup } from '#http/callbacks/groups'
import { newcomerFinder } from '#http/newcomers'
import { isUnanswered } from '#http/serviceError'
import { KWIMCache } from '#im/cache'
import { Toast, useUserStore } from '#web/base'
import { type LaunchGroupMember, splitMembers } from './members'
import type { GroupKind } from './useGroupSpace'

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

const groups = () => KWIMCache.getGroupManager()

/** Everybody else hears of the group by a message; for its creator it is there at once. */
function keep(group: CreatedGroup) {
  const { imGroupId, gid = '', groupType, qzId = '', ytenantId, name, superFlag } = group
  groups().updateCache({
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

/** The groups that the user has founded, as the local table has them. */
async function ownGroups() {
  const me = KWIMCache.chat.getUserID()
  const all = await groups()
    .getAll()
    .catch(() => undefined)
  return all?.filter(({ creater }) => creater === me)
}

/** Finds a group of that name which the user has founded since. */
async function newGroupFinder() {
  const find = await newcomerFinder(ownGroups, ({ id }) => id)
  return async (name: string) => (await find(group => group.name?.trim() === name.trim()))?.id
}

/** So long the news of a new group may take, in ms. */
const newsTime = 1000

/**
 * Makes the group of one form. When nobody answers, the service may have made it all the same: then it is taken as it
 * is, for another request would make a second one.
 */
export function groupMaker({ autoEnter, isWanted }: { autoEnter: boolean; isWanted: () => boolean }) {
  /** Since the first request that nobody has answered. */
  let findMade: Awaited<ReturnType<typeof newGroupFinder>> | undefined

  /** Whoever has closed the form meanwhile is elsewhere by now: he finds the group in his list. */
  function enter(id: string): true {
    if (autoEnter && isWanted()) void $eventbus.$emit('goToMessage', { id, type: 'groupchat', stick: true })
    return true
  }

  /** Answers whether the group is there now. Without, the user has been told why. */
  return async function createSceneGroup(plan: GroupPlan, securityKey: string): Promise<boolean> {
    const late = await findMade?.(plan.name)
    if (late) return enter(late)
    findMade ??= await newGroupFinder()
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
    if (!isError(group)) {
      const { imGroupId: id, gid, superFlag } = group
      logger.info({ message: '创建群成功', extra: { id, gid, superFlag } })
      keep(group)
      return enter(id)
    }
    const { code, message } = group
    logger.error({ message: '创建群失败', extra: { code, message } })
    if (isUnanswered(group)) {
      await new Promise<void>(resolve => KWIMCache.clock.after(newsTime, resolve))
      const made = await findMade(plan.name)
      if (made) return enter(made)
    } else findMade = undefined
    if (isWanted()) Toast({ message, duration: 3500 })
    return false
  }
}
