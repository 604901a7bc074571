import { type Fields, textOf } from '#common/json'
import * as vpa from '../facade'
import { useMsgList } from '../store/messages'
import { disableOldButtons } from '../util/answerList'
import { systemName } from '../util/system'

interface Posted extends Fields {
  /** Asks, as the user would. */
  userSend?: boolean
  /** Suggests what to ask. */
  prompt?: boolean
  /** Asks without showing it. */
  noRightMsg?: boolean
}

/** For code that runs inside the conversation without being part of it. */
export const pemmoRobot = {
  postMessage({ userSend, prompt, noRightMsg, ...payload }: Posted) {
    if (userSend) return void vpa.sendMessage({ ...payload, msg: textOf(payload.text), display: !noRightMsg })
    useMsgList().addMsg({ data: prompt ? { modelID: 'Hello/Tips', data: payload } : payload })
  },
  setConfig(attributes: Fields) {
    for (const [name, value] of Object.entries(attributes)) vpa.setExtendAttribute(name, value, true)
  },
  setRobot: vpa.setRobot,
  resetMessage: () => vpa.forget(),
  openPage: (url: string) => vpa.openPage({ url }),
  request: vpa.promiseRequest,
  devicetype: 'android',
  robotContext: () => ({
    digitalCode: vpa.getRobot().digitalCode,
    device: 'pc',
    os: systemName(),
    client: 'pc',
  }),
  _disableVPABtn: disableOldButtons,
  setVisible() {},
  setAbsScreen() {},
  outAbsScreen() {},
  setRobotConfig() {},
}
