import { SCENE_ROBOT_AI } from '#common/assistantPage'
import { givenFields } from '#common/json'
import { initParam } from '../container/initParam'
import { isScene, jxEnv } from '../environment'
import { mobileClient } from '../mobile/client'
import { __shared } from '../shared'

/** Kinds of conversations, as the assistant's service counts them. */
const ownConversation = 2001
const groupConversation = 2005

/** The desktop speaks to the service as this kind of device. */
const systemType = () => mobileClient()?.api.systemType ?? 'android'

export const robotAddress = (name: string, host = initParam.host) =>
  `${host}/ombra-aip-vpa/apiregister/apppro/${initParam.robotVersion || 'v2'}/${name}`

/** The robot of another tenant is reached through that one's group. */
export const withTenantGroup = (address: string, group = __shared.tmptg) =>
  group ? `${address}?tmptg=${encodeURIComponent(group)}` : address

const bizArgs = () => Object.fromEntries(new URLSearchParams(initParam.bizArgs ?? ''))

/** What every question carries. Absent fields stay away. */
function commonFields(msg: string) {
  const { msgtype = 'text', appcode, bodyDomainId, uid, deviceid, robotid, enterpriseid } = initParam
  const { tenantid, userid, vltuserid, vltAccessToken } = initParam
  return givenFields({
    msg,
    msgtype,
    appcode: appcode ?? bodyDomainId,
    uid,
    locale: 'zh_cn',
    showModel: true,
    deviceid,
    chatSource: isScene(SCENE_ROBOT_AI) ? groupConversation : ownConversation,
    robotId: robotid,
    enterpriseid,
    tenantid,
    userid,
    devicetype: systemType(),
    vltuserid,
    vlt_access_token: vltAccessToken,
    digitalCode: jxEnv.digitalId || __shared.robot.digitalCode || undefined,
  })
}

export const plainBody = (msg: string, extendAttribute: unknown) => ({
  ...commonFields(msg),
  robotVersion: initParam.robotVersion || 'v2',
  extendAttribute,
  ...bizArgs(),
})

/** What the asker gives wins over everything else. */
export function streamBody(msg: string, param: object) {
  const isRobot = isScene(SCENE_ROBOT_AI)
  const chatSourceType = jxEnv.chatSourceType ?? (isRobot ? undefined : ownConversation)
  return {
    ...commonFields(msg),
    voiceInput: false,
    robotVersion: 'v2',
    tenantid: jxEnv.aiRobotInfo?.ytenantId ?? initParam.tenantid,
    chatId: __shared.chatId,
    ...(!isRobot && bizArgs()),
    ...(chatSourceType && { chatSourceType }),
    ...param,
  }
}
