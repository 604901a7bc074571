import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { fieldsOf, numberIn, recordsOf, textOf } from '#common/json'
import { newestRequest } from '#common/newestRequest'
import { vuexBridge } from '#common/vuexBridge'
import { isError } from '#http'
import { getGroupDigital } from '#http/callbacks/groupTools'
import { KWIMCache } from '#im/cache'
import type { IMGroup } from '#im/cache/groups/group'
import { follow } from '#web/base'

/** A robot of the group, or one that it could have. */
export interface ManagedRobot {
  id: string
  robotId: string
  robotUserId: string
  name: string
  logo?: string
  robotExplain?: string
  /** See `isAiRobot`. */
  robotType?: number
  /** It answers when it is mentioned. */
  replyFlag?: number
  /** 0: switched off. */
  enableFlag?: number
  isPredefine?: number
  /** The page of a predefined robot. */
  h5WebHook?: string
  accessToken?: string
  documentationUrl?: string
}

/** What comes of a robot that could not be added, as far as we heard. Its name, and the text that says so. */
export type SettleFailure = (name: string, text: string) => Promise<void>

const toRobots = (list: unknown): ManagedRobot[] =>
  recordsOf(list).map(robot => ({
    ...robot,
    id: textOf(robot.id) || textOf(robot.robotId),
    robotId: textOf(robot.robotId),
    robotUserId: textOf(robot.robotUserId),
    name: textOf(robot.name),
    enableFlag: numberIn(robot.enableFlag),
  }))

/** The robots of a group and those that it can still have. */
export function useRobotLists(groupId: string) {
  const group = shallowRef<IMGroup>()
  const addedList = ref<ManagedRobot[]>([])
  const poolList = ref<ManagedRobot[]>([])
  const state = ref<'loading' | 'ready' | 'failed'>('loading')
  /** Only what the service has said may take the place of what others know. */
  const isKnown = ref(false)
  const request = newestRequest()
  onScopeDispose(request.drop)

  async function ask(): Promise<void> {
    const isWanted = request.begin()
    state.value = 'loading'
    group.value ??= await KWIMCache.getGroupManager().getById(groupId)
    const { token: accessToken, sign } = vuexBridge.getLogonUser() ?? {}
    const reply = await getGroupDigital({ accessToken, sign, gid: group.value?.getGid() ?? '' })
    if (!isWanted()) return
    if (isError(reply)) return void (state.value = 'failed')
    const { addedRobotInfoList, canAddedRobotInfoList } = fieldsOf(reply.robotInfoVO)
    addedList.value = toRobots(addedRobotInfoList)
    poolList.value = toRobots(canAddedRobotInfoList)
    state.value = 'ready'
    isKnown.value = true
  }

  let newest: Promise<void> | undefined
  /** Resolves once the lists are there, also when they were asked for again meanwhile. */
  function load(): Promise<void> {
    const own: Promise<void> = ask().then(() => (newest === own ? undefined : newest))
    newest = own
    return own
  }

  // others add and remove robots as well
  watch(
    () => follow(group.value)?.robotNum,
    (_now, before) => void (before !== undefined && load()),
  )
  void load()

  return {
    group,
    addedList,
    poolList,
    state: computed(() => (state.value === 'loading' && isKnown.value ? 'ready' : state.value)),
    isKnown,
    isAsking: computed(() => state.value === 'loading'),
    load,
  }
}
