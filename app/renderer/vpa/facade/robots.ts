import { fieldsOf, isRecord, textOf } from '#common/json'
import { newestRequest } from '#common/newestRequest'
import { addressee, beginTalk, dividerFor } from '../chat/addressee'
import { initParam } from '../container/initParam'
import { type GroupRobot, jxEnv } from '../environment'
import { __shared } from '../shared'
import { useInput } from '../store/input'
import { useMsgList } from '../store/messages'
import { useRobots } from '../store/robots'
import { type DigitalRobot, SystemRobot } from '../types'
import { forget } from './conversation'
import { notify } from './host'
import { request } from './requests'

export const getRobot = () => __shared.robot

const choosing = newestRequest(() => __shared.robot)

let isAnnounced = false

/** The page that the assistant was opened from may want to know who answers. */
function announce(robot: DigitalRobot) {
  notify({ action: isAnnounced ? 'robot_change' : 'robot_ready', to: 'h5', data: { robot } })
  isAnnounced = true
}

/** Another assistant takes over, and begins a conversation of its own, unless the user has chosen again meanwhile. */
export async function setRobot({ digitalCode = '', id = '' }: { digitalCode?: string; id?: string }) {
  const messages = useMsgList()
  const before = messages.list
  const isWanted = choosing.begin()
  const body = { appcode: initParam.appcode ?? 'plovik', id, deviceType: 'android', digitalCode }
  const url = '/ombra-aip-vpa/apiregister/digital/getDigitalById'
  const { data, msg } = fieldsOf(await request({ url, method: 'POST', data: { body } }))
  if (!isRecord(data)) {
    announce(SystemRobot)
    throw new Error(textOf(msg))
  }
  if (!isWanted()) return data as DigitalRobot
  const isOther = data.digitalCode !== __shared.robot.digitalCode
  __shared.robot = data as DigitalRobot
  useInput().robot = __shared.robot
  announce(__shared.robot)
  // what was asked meanwhile is being answered
  if (isOther && messages.list !== before) beginTalk()
  else if (isOther) forget()
  return __shared.robot
}

/** Another robot of the group answers from now on. */
export function chooseRobot(robot: GroupRobot) {
  if (!robot.aiRobotId || robot.aiRobotId === jxEnv.aiRobotInfo?.aiRobotId) return
  useRobots().setRobot(robot)
  beginTalk()
  useMsgList().addMsg({ data: dividerFor(addressee()) })
}
