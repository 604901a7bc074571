import * as vpa from '../facade'
import { jxEnv } from '../environment'
import { getLanguage } from '../language'
import { buildInfo } from '../util/version'
import { api } from './api'
import { initParam } from './initParam'
import { pemmoLight } from './pemmoLight'
import { pemmoRobot } from './pemmoRobot'

interface Trio {
  success?: () => void
}

/** The mobile platform's bridge. The desktop knows no position. */
const wob = {
  getLocation() {},
  getContinuousLocation() {},
  scanQRCode() {},
  chooseImageToServer() {},
  uploadFile() {},
  startContinuousLocation: ({ success }: Trio) => success?.(),
  stopContinuousLocation: ({ success }: Trio) => success?.(),
}

/** Cards of the service find the assistant by these names. The client's own code imports what it needs. */
export function publishForCards(): void {
  if ('pemmoRobot' in globalThis) return
  Object.assign(globalThis, {
    vpa: { ...vpa, platform: jxEnv.platform },
    pemmoLight,
    pemmoRobot,
    api,
    wob,
    __jxEnv: jxEnv,
    __lang__: getLanguage(),
    __BUILD_INFO__: buildInfo,
    _IN_APP_: false,
  })
  Object.defineProperty(globalThis, '_JUVHOST_', { get: () => initParam.juvHost })
}
