import { watch } from 'vue'
import { loadCode, registerModule } from '../cards/remote/loadCode'
import { jxEnv } from '../environment'
import { getLanguage } from '../language'
import { mobileClient } from '../mobile/client'
import { __shared } from '../shared'
import { useSettings } from '../store/settings'
import { rootId } from '../util/answerList'
import { buildInfo } from '../util/version'
import { api } from './api'
import { cardFacade } from './cardFacade'
import { cardParts } from './cardParts'
import { VpaEventName, cardUtil } from './cardUtil'
import { offerFramework } from './framework'
import { initParam } from './initParam'
import { pemmoLight } from './pemmoLight'
import { pemmoRobot } from './pemmoRobot'
import { serverAPI } from './serverAPI'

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

function tellSettings() {
  const settings = useSettings()
  watch(
    () => settings.appCurrentTheme,
    theme => cardUtil.sendEvent(VpaEventName.SET_THEME, theme),
  )
  watch(
    () => settings.longPressToSpeak,
    isOn => cardUtil.sendEvent(VpaEventName.LONG_PRESS_TO_SPEAK, isOn),
  )
}

/** Cards of the service find the assistant by these names. The client's own code imports what it needs. */
export function publishForCards(): void {
  if ('pemmoRobot' in globalThis) return
  Object.assign(__shared.cards, cardParts)
  const client = mobileClient()
  if (client) Object.assign(client.assistant, { _initParam: initParam, _version: '📱' })
  Object.assign(globalThis, {
    vpa: cardFacade,
    pemmoRobot,
    // the mobile client brings its own
    ...(client ? { pemmoLight: client.assistant } : { pemmoLight, api, wob }),
    System: { import: loadCode, set: registerModule },
    __serverAPI: serverAPI,
    __jxEnv: jxEnv,
    __lang__: getLanguage(),
    __BUILD_INFO__: buildInfo,
    _IN_APP_: Boolean(client),
  })
  // by these names their styles know the page, and its sizes
  const isPanel = jxEnv.platform === 'JX_PC' && jxEnv.scene
  document.getElementById(rootId)?.classList.add('vq-harmony', ...(isPanel ? ['jx-pc'] : []))
  for (let size = 8; size <= 32; size++) {
    document.documentElement.style.setProperty(`--var-size-${size}`, `${size}px`)
  }
  Object.defineProperty(globalThis, '_JUVHOST_', { get: () => initParam.juvHost })
  offerFramework()
  tellSettings()
}
