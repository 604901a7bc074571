import { computed, onScopeDispose, ref, watch } from 'vue'
import { whenIdle } from '#common/idle'
import { fieldsOf, numberIn, textOf } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { newestRequest } from '#common/newestRequest'
import { type GroupRobots, getGroupDigital, isAiRobot } from '#http/callbacks/groupTools'
import { untilAnswered } from '#http/untilAnswered'
import { vuexBridge } from '#common/vuexBridge'
import { KWIMCache } from '#im/cache'
import { IMGroup } from '#im/cache/groups/group'
import type { RobotRecord } from '#im/database/robot'
import { follow, useBusEvents, useUserStore } from '#web/base'
import type { GroupRobot } from '#web/message/writing/records'
import type { OpenChat } from './openChat'

/** Kinds of assistants that are people of the company's own making. */
const digitalStaff = [1, 10]

/** From the service, from the local table or from where robots are managed. */
function toRobot(given: object, groupId: string): GroupRobot {
  const row = fieldsOf(given)
  const name = textOf(row.name)
  return {
    ...row,
    id: textOf(row.id),
    name,
    logo: textOf(row.logo),
    robotId: textOf(row.robotId),
    robotUserId: textOf(row.robotUserId),
    robotName: textOf(row.robotName) || name,
    enableFlag: numberIn(row.enableFlag),
    oppositeId: groupId,
  }
}

/** Contacts learn who of them is an assistant, and where it is asked. */
function keepAssistants({ digitalUserInfoList, callbackUrl }: GroupRobots): void {
  for (const { memberId, digitalId, assistantType, deactivate } of digitalUserInfoList ?? []) {
    KWIMCache.getRosterManager().updateCache({
      id: String(memberId),
      isAiAssistant: true,
      digitalId,
      isDigitalStaff: digitalStaff.includes(Number(assistantType)) ? 2 : 1,
      callbackUrl,
      vltUserId: digitalId,
      deactivate: Number(deactivate) || 0,
      updateDB: true,
    })
  }
}

/** The contacts show them as the group service does. */
function nameRobots(robots: readonly GroupRobot[]): void {
  for (const { robotUserId, logo, name } of robots) {
    KWIMCache.getRosterManager().get(robotUserId.toLowerCase())?.updateRobotInfo({ logo, name })
  }
}

async function keep(groupId: string, robots: readonly GroupRobot[]): Promise<void> {
  const { robot } = KWIMCache.database
  await robot.deleteAllRobot({ oppositeId: groupId })
  if (robots.length) await robot.insertRobot(robots as RobotRecord[])
}

/**
 * The robots of the open group: those that the composer offers among its commands, and those that answer when they
 * are mentioned. What is stored comes first, and the group service's word after it.
 */
export function useGroupRobots(openChat: () => OpenChat | undefined) {
  const settings = useUserStore()
  const robots = ref<GroupRobot[]>([])
  const openGroup = () => {
    const group = openChat()?.entity
    return group instanceof IMGroup ? group : undefined
  }
  const isOpen = (groupId: string) => openGroup()?.id === groupId

  const requests = new Map<string, ReturnType<typeof newestRequest>>()
  /** An older answer must not bring back what has changed since. */
  function requestFor(groupId: string) {
    const request = requests.get(groupId) ?? newestRequest()
    requests.set(groupId, request)
    return request
  }

  function show(groupId: string, list: readonly GroupRobot[]): void {
    nameRobots(list)
    if (isOpen(groupId)) robots.value = [...list]
  }

  async function takeOver(groupId: string, reply: GroupRobots): Promise<void> {
    keepAssistants(reply)
    const list = (reply.robotInfoVO?.addedRobotInfoList ?? []).map(row => toRobot(row, groupId))
    show(groupId, list)
    await keep(groupId, list)
  }

  function ask(group: IMGroup): void {
    const { token: accessToken, sign } = vuexBridge.getLogonUser() ?? {}
    const { id } = group
    const gid = group.getGid()
    if (!gid) return
    const isNewest = requestFor(id).begin()
    const request = {
      accessToken,
      sign,
      gid,
      qzId: group.spaceId || '',
      groupType: group.isCoopGroup() ? 2 : 1,
      success: (reply: GroupRobots) => void (isNewest() && takeOver(id, reply)),
      error: (error?: unknown) => logger.error({ message: '群ai机器人获取失败', extra: { gid, error } }),
    }
    untilAnswered(getGroupDigital, request, { event: `groupRobots${id}`, isWanted: () => isOpen(id) })
  }

  async function load(group: IMGroup): Promise<void> {
    const { id } = group
    try {
      const rows = await KWIMCache.database.robot.queryAllRobot({ oppositeId: id })
      const stored = (rows ?? []).map(row => toRobot(row, id))
      if (stored.length) show(id, stored)
    } catch (error) {
      logger.error({ message: '数据库查询机器人失败', extra: { id, error } })
    }
    if (isOpen(id)) ask(group)
  }

  let stopWaiting = () => {}
  onScopeDispose(() => stopWaiting())
  function loadSoon(): void {
    stopWaiting()
    const group = openGroup()
    if (group?.isCompanyGroup()) stopWaiting = whenIdle(() => void load(group))
  }

  watch(openChat, () => (robots.value = []))
  watch([openChat, () => follow(openGroup())?.isCompanyGroup()], loadSoon, { immediate: true })

  const askIfOpen = (groupId: string) => {
    const group = openGroup()
    if (group?.id === groupId && group.isCompanyGroup()) ask(group)
  }
  useBusEvents({
    onRobotChange(groupId, robotUserId, isAdded) {
      const isKnown = robots.value.some(robot => robot.robotUserId === robotUserId)
      if (isAdded) return void (isKnown || askIfOpen(groupId))
      if (isOpen(groupId)) robots.value = robots.value.filter(robot => robot.robotUserId !== robotUserId)
      void KWIMCache.database.robot.deleteRobot({ robotUserId, oppositeId: groupId })
      // a list that is on its way still holds it
      requestFor(groupId).drop()
      askIfOpen(groupId)
    },
    onRobotListChange({ groupId, list }) {
      requestFor(groupId).drop()
      const changed = list.map(row => toRobot(row, groupId))
      show(groupId, changed)
      void keep(groupId, changed)
    },
    onGroupRealMemberChange: ids => void (ids.includes(openChat()?.id ?? '') && loadSoon()),
    assistantListUpdate: ({ groupId }) => askIfOpen(groupId),
  })

  /** Leads to where robots are added. */
  const addEntry = computed((): GroupRobot[] => {
    const group = follow(openGroup())
    if (!group?.mayManageRobots()) return []
    return [
      {
        id: 'setting',
        flagType: 'setting',
        icon: '',
        name: lang('添加 AI 机器人'),
        from: group.id,
        robotId: '',
        robotUserId: '',
        robotName: '',
      },
    ]
  })
  const aiRobotList = computed(() =>
    settings.userSetting.aiEnhance ? [...robots.value.filter(isAiRobot), ...addEntry.value] : [],
  )
  const replyRobotList = computed(() => robots.value.filter(({ replyFlag }) => Number(replyFlag)))
  return { aiRobotList, replyRobotList }
}
