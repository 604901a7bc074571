import { onBeforeUnmount, ref } from 'vue'
import { SCENE_ROBOT_AI } from '#common/assistantPage'
import { fieldsOf, recordsOf, textOf } from '#common/json'
import { newestRequest } from '#common/newestRequest'
import { initParam } from '../container/initParam'
import { userKnown } from '../container/signedIn'
import { type GroupRobot, jxEnv } from '../environment'
import { sendMessage } from '../facade/conversation'
import { getGreetingMsg, getRobotListInfo } from '../facade/requests'
import { chooseRobot } from '../facade/robots'
import { ask } from '../http'
import { logger } from '../log'
import { pageText } from '../pageText'
import { __shared } from '../shared'
import { useMsgList } from '../store/messages'
import { useRobots } from '../store/robots'

/** Where the user's own tenant lives. */
const ownHosts = () => ({ host: jxEnv.host ?? '', juvHost: jxEnv.host ?? '' })

async function hostsOf(tenant = '') {
  if (!tenant || tenant === initParam.tenantid) return { ...ownHosts(), tmptg: undefined }
  const reply = await ask({
    url: `${jxEnv.host}/ombra-craftel-mobile/mp/api/v1/tenant/${encodeURIComponent(tenant)}/domain`,
    headers: { vlt_access_token: initParam.vltAccessToken },
  })
  const { workbenchUrl, tenantGroup } = fieldsOf(fieldsOf(reply).data)
  const host = textOf(workbenchUrl).replace(/\/$/, '')
  return {
    ...(/^https?:/.test(host) ? { host, juvHost: host } : ownHosts()),
    tmptg: textOf(tenantGroup) || undefined,
  }
}

/** The robots of a group, as the panel tells them, and the one that the user talks to. */
export function useGroupRobots() {
  const messages = useMsgList()
  const robots = useRobots()
  const isAnswered = ref(false)
  const settling = newestRequest(() => jxEnv.digitalId)
  /** Its list may come late, after an empty one. */
  const wanted = jxEnv.digitalId
  let isGreeted = false

  /** Questions go to the robot's tenant. Without an answer they go to the user's own. */
  async function settle(robot: GroupRobot) {
    const isWanted = settling.begin()
    await userKnown()
    const { tmptg, host, juvHost } = await hostsOf(robot.ytenantId).catch((error: unknown) => {
      logger.warn('查询机器人所在租户失败', { tenant: robot.ytenantId, error })
      return { ...ownHosts(), tmptg: undefined }
    })
    if (!isWanted()) return
    Object.assign(initParam, { host, juvHost, domain: `${host}/ombra-aip-vpa/apiregister` })
    __shared.tmptg = tmptg
  }

  function greet() {
    if (isGreeted) return
    isGreeted = true
    const text = getGreetingMsg(jxEnv.digitalId ?? '').msg || pageText('您好，我是您的AI助手，很高兴为您服务')
    messages.addMsg({ data: { modelID: 'SimpleText', text } })
  }

  async function choose(robot: GroupRobot) {
    chooseRobot(robot)
    await (__shared.hostSettled = settle(robot))
  }

  async function apply(list: readonly GroupRobot[]) {
    robots.setRobotList(list)
    const [first] = list
    if (!first) return robots.setRobot()
    const match = list.find(({ aiRobotId }) => aiRobotId === (jxEnv.digitalId ?? wanted))
    // the same robot, as it is now
    if (match && jxEnv.aiRobotInfo) return robots.setRobot(match)
    if (!jxEnv.aiRobotInfo) greet()
    await choose(match ?? first)
    const { msg } = jxEnv
    jxEnv.msg = undefined
    if (msg) sendMessage({ msg })
  }

  function onMessage({ data: message }: MessageEvent) {
    const { type, data } = fieldsOf(message)
    const { robotList } = fieldsOf(data)
    if (!textOf(type).startsWith(SCENE_ROBOT_AI) || !Array.isArray(robotList)) return
    if (type === `${SCENE_ROBOT_AI}/robot-list-callback`) isAnswered.value = true
    void apply(recordsOf(robotList).filter(({ aiRobotId }) => textOf(aiRobotId)) as GroupRobot[])
  }
  addEventListener('message', onMessage)
  onBeforeUnmount(() => removeEventListener('message', onMessage))
  void getRobotListInfo()

  return { isAnswered, choose }
}
