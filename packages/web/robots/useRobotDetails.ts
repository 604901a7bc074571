/*
 * Holds the state of one group robot's detail view and the actions on it: loading, copying its
 * address, resetting that address and removing the robot. Callers run `load` first, since it
 * fetches the group that the rights and later requests rely on. An error from a reset or removal
 * is not taken at its word: the service is asked for the present state before failure is
 * announced.
 */
import { computed, ref, shallowRef } from 'vue'
import { numberIn } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { askShell } from '#common/shell'
import { vuexBridge } from '#common/vuexBridge'
import { isError } from '#http'
import {
  type RobotDetails,
  detailGroupRobot,
  removeGroupRobot,
  resetGroupRobot,
} from '#http/callbacks/groupRobots'
import { getGroupDigital } from '#http/callbacks/groupTools'
import { KWIMCache } from '#im/cache'
import type { IMGroup } from '#im/cache/groups/group'
import { Toast, confirm, follow, oneAtATime } from '#web/base'

export interface RobotDetailsProps {
  groupId: string
  /** Which robot, where `robotInfo` is not known yet. */
  iD?: string
  robotInfo?: RobotDetails
  /** Stands where its own picture cannot be had. */
  defaultIcon?: string
}

/** A robot of a group, and what those who manage the group can do with it. */
export function useRobotDetails({ groupId, iD = '', robotInfo }: RobotDetailsProps, removed: () => void) {
  // A copy, because `reset` writes the new address into it and the caller's object must not change
  // with it.
  const robot = ref(robotInfo && { ...robotInfo })
  const group = shallowRef<IMGroup>()
  const hasFailed = ref(false)
  const isReset = ref(false)

  // Built anew for each request, so it picks up whatever robot and group are loaded by then. Until
  // the robot is there its id is the `iD` passed in.
  const asker = () => {
    const { token: accessToken, sign } = vuexBridge.getLogonUser() ?? {}
    return { accessToken, sign, id: robot.value?.id ?? iD, qzId: group.value?.spaceId }
  }

  async function load() {
    hasFailed.value = false
    group.value = await KWIMCache.getGroupManager().getById(groupId)
    // A robot handed in is shown without a request; the group above is needed in either case, for
    // `mayManage`.
    if (robot.value) return
    const reply = await detailGroupRobot(asker())
    // The flag is turned into a number here, while a `robotInfo` passed in keeps its flag as it
    // came.
    if (!isError(reply)) return void (robot.value = { ...reply, enableFlag: numberIn(reply.enableFlag) })
    logger.error({ message: '获取机器人信息失败', extra: { err: reply } })
    hasFailed.value = true
  }

  // Reset and removal share this one runner, so they cannot overlap each other either.
  const [once] = oneAtATime((act: () => Promise<void>) => act())

  /** The old address may be dead although no answer said so. */
  async function addressNow() {
    const reply = await detailGroupRobot(asker())
    return isError(reply) ? undefined : reply.accessToken
  }

  const reset = () =>
    once(async () => {
      const reply = await resetGroupRobot(asker())
      const address = isError(reply) ? await addressNow() : reply
      // After an error the details are read again. The same address as before means that nothing
      // was reset; a different one means that just the answer was lost, and it counts as success.
      if (!address || address === robot.value?.accessToken) return void Toast(lang('Webhook重置失败'))
      if (robot.value) robot.value.accessToken = address
      isReset.value = true
      Toast(lang('Webhook重置成功'))
    })

  /** The answer may have been lost once the robot was out of the group. */
  async function isGone() {
    const { accessToken, sign, id } = asker()
    const reply = await getGroupDigital({ accessToken, sign, gid: group.value?.getGid() ?? '' })
    const robots = isError(reply) ? undefined : reply.robotInfoVO?.addedRobotInfoList
    // When the list cannot be read the answer is false, so not knowing never passes for gone. Ids
    // are compared as text, since 3 and "3" mean the same robot.
    return Boolean(robots && !robots.some(one => String(one.id) === String(id)))
  }

  const remove = () =>
    once(async () => {
      // The list is asked for only after a failed removal; a plain success costs no second
      // request.
      const isFailed = isError(await removeGroupRobot(asker())) && !(await isGone())
      if (isFailed) return void Toast(lang('移除机器人失败'))
      Toast(lang('移除机器人成功'))
      // Tells the owner only once the robot is known to be out of the group.
      removed()
    })

  return {
    robot,
    hasFailed,
    isReset,
    load,
    mayManage: computed(() => follow(group.value)?.mayManageRobots() ?? false),
    async copy() {
      const text = robot.value?.accessToken
      // Without an address the clipboard keeps what it holds and no success is shown.
      if (!text) return
      await askShell('clipboard-writeText', { text })
      Toast(lang('复制成功'))
    },
    askReset: () =>
      void confirm({
        message: lang('重置后，你需要重新设置Webhook才能生效'),
        success: () => void reset(),
      }),
    askRemove: () =>
      void confirm({
        message: lang('机器人移除后，将不会再向群中发送消息'),
        // Removal starts only from the confirmation; its result shows in toasts and through
        // `removed`.
        success: () => void remove(),
      }),
  }
}
