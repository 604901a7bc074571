import { onBeforeUnmount, ref } from 'vue'
import { SCENE_ROBOT_AI } from '#common/assistantPage'
import { fieldsOf, recordsOf, textOf } from '#common/json'
import { newestRequest } from '#common/newestRequest'
import { htmlEscape } from '#common/text'
import { Toast } from '#web/base/components/toast/toast'
import { findHome } from '../chat/tenantHome'
import { initParam } from '../container/initParam'
import { type GroupRobot, jxEnv } from '../environment'
import { sendMessage } from '../chat/sendQuestion'
import { getGreetingMsg, getRobotListInfo } from '../facade/requests'
import { chooseRobot } from '../facade/robots'
import { tellHost } from '../facade/host'
import { mobileClient } from '../mobile/client'
import { askMobileClient } from '../mobile/host'
import { pageText } from '../pageText'
import { __shared } from '../shared'
import { useMsgList } from '../store/messages'
import { useRobots } from '../store/robots'

/** The robots of a group, as the panel tells them, and the one that the user talks to. */
export function useGroupRobots() {
  const messages = useMsgList()
  const robots = useRobots()
  const isAnswered = ref(false)
  const settling = newestRequest(() => jxEnv.digitalId)
  /** Its list may come late, after an empty one. */
  const wanted = jxEnv.digitalId
  let isGreeted = false

  /** What cards ask for goes to the tenant of the robot that answers, too. */
  async function settle({ ytenantId }: GroupRobot) {
    const isWanted = settling.begin()
    const { host, tenantGroup } = await findHome(ytenantId)
    if (!isWanted()) return
    Object.assign(initParam, { host, juvHost: host, domain: `${host}/ombra-aip-vpa/apiregister` })
    __shared.tmptg = tenantGroup
  }

  function greet() {
    if (isGreeted) return
    isGreeted = true
    const text = getGreetingMsg(jxEnv.digitalId ?? '').msg || pageText('您好，我是您的AI助手，很高兴为您服务')
    messages.addMsg({ data: { modelID: 'SimpleText', text: htmlEscape(text) } })
  }

  function choose(robot: GroupRobot) {
    chooseRobot(robot)
    void settle(robot)
  }

  /** One that its administrator has turned off stays in sight, and says so. */
  function pick(robot: GroupRobot) {
    if (Number(robot.enableFlag) === 1) return choose(robot)
    Toast({ message: pageText('该机器人已从群机器人管理节点关闭，无法使用'), position: 'middle' })
  }

  function apply(list: readonly GroupRobot[]) {
    robots.setRobotList(list)
    const [first] = list
    if (!first) return robots.setRobot()
    const match = list.find(({ aiRobotId }) => aiRobotId === (jxEnv.digitalId ?? wanted))
    // the same robot, as it is now
    if (match && jxEnv.aiRobotInfo) return robots.setRobot(match)
    if (!jxEnv.aiRobotInfo) greet()
    choose(match ?? first)
    // before anybody can ask something else
    const { msg } = jxEnv
    jxEnv.msg = undefined
    if (msg) sendMessage({ msg })
  }

  const takeList = (robotList: unknown) =>
    apply(recordsOf(robotList).filter(({ aiRobotId }) => textOf(aiRobotId)) as GroupRobot[])

  function onMessage({ data: message }: MessageEvent) {
    const { type, data } = fieldsOf(message)
    const { robotList } = fieldsOf(data)
    if (!textOf(type).startsWith(SCENE_ROBOT_AI) || !Array.isArray(robotList)) return
    if (type === `${SCENE_ROBOT_AI}/robot-list-callback`) isAnswered.value = true
    takeList(robotList)
  }

  /** Where the group's robots are managed. A panel tells by itself what has become of them, the mobile client answers. */
  async function manage(verb: 'robot-list' | 'add-robot' | 'manage-robot') {
    const { groupId } = jxEnv
    if (!mobileClient()) return tellHost(verb, { channel: 'ai', groupId })
    const data = { groupId, ...(verb === 'manage-robot' && { channel: 'ai' }) }
    const answer = await askMobileClient(`${SCENE_ROBOT_AI}/${verb}`, data)
    isAnswered.value = true
    takeList(fieldsOf(answer.data).robotList)
  }

  if (mobileClient()) void manage('robot-list')
  else addEventListener('message', onMessage)
  onBeforeUnmount(() => removeEventListener('message', onMessage))
  void getRobotListInfo()

  return { isAnswered, pick, manage }
}
