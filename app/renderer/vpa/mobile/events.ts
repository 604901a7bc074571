import { watch } from 'vue'
import { fieldsOf, numberIn } from '#common/json'
import { SCENE_PC_DIGEST_AI, SCENE_ROBOT_AI } from '#common/assistantPage'
import { isScene, jxEnv } from '../environment'
import { VpaEventName } from '../container/cardUtil'
import { addEvent, execEvent } from '../facade/events'
import { stopSpeak } from '../facade/speech'
import { refreshLocation } from '../facade/location'
import { initParam } from '../container/initParam'
import { pageOfWindow } from '../route'
import { type InputState, useInput } from '../store/input'
import { useMsgList } from '../store/messages'
import { type ThemeChoice, useSettings } from '../store/settings'
import type { Question } from '../types'
import { scrollToBottom } from '../util/answerList'
import { type MobileClient, mobileClient } from './client'

/** What one window of the assistant tells the others. */
interface WindowEvents {
  /** A question from the page of help. */
  addIsay: Question
  SET_THEME: ThemeChoice
  LONG_PRESS_TO_SPEAK: boolean
  setInputValue: InputState
}

export const tellWindows = <Name extends keyof WindowEvents>(name: Name, extra: WindowEvents[Name]) =>
  mobileClient()?.api.sendEvent({ name, extra })

function followWindows(client: MobileClient) {
  const settings = useSettings()
  const hear = <Name extends keyof WindowEvents>(name: Name, run: (value: WindowEvents[Name]) => void) =>
    client.api.addEventListener({ name }, event => run(event?.value as WindowEvents[Name]))
  if (!jxEnv.scene && !pageOfWindow(client)) {
    hear('addIsay', question => useMsgList().addISay({ ...question, fromHelp: false }))
  }
  hear('SET_THEME', theme => settings.appCurrentTheme !== theme && settings.setAppCurrentTheme(theme))
  hear('LONG_PRESS_TO_SPEAK', isOn => (settings.longPressToSpeak = isOn))
  const input = useInput()
  hear('setInputValue', state => input.setState({ ...state, notSend: true }))
  input.$onAction(action => {
    if (action.name === 'setState' && !action.args[0].notSend) tellWindows('setInputValue', action.args[0])
  })
  watch(
    () => settings.appCurrentTheme,
    theme => tellWindows('SET_THEME', theme),
  )
  watch(
    () => settings.longPressToSpeak,
    isOn => tellWindows('LONG_PRESS_TO_SPEAK', isOn),
  )
}

/** Above the page's lower edge, in px. Elsewhere than on iOS the window itself becomes lower. */
function followKeyboard({ api }: MobileClient) {
  if (api.systemType !== 'ios') return
  const leave = (height: number) => {
    document.body.style.setProperty('--page-bottom', `${height}px`)
    scrollToBottom(25)
  }
  function hide() {
    document.getElementById('ipt')?.blur()
    leave(api.safeArea.bottom)
  }
  addEvent(VpaEventName.KEYBOARD_SHOW, event => leave(numberIn(fieldsOf(event).h) ?? 0))
  addEvent(VpaEventName.KEYBOARD_HIDE, hide)
  addEvent(VpaEventName.TAKE_SCREENSHOT, hide)
}

function followSight({ api, assistant }: MobileClient) {
  const settings = useSettings()
  function showBar() {
    const isDark = settings.appTheme === 'dark'
    api.setStatusBarStyle({ style: isDark ? 'light' : 'dark' })
    assistant.setNavBarColor?.({ color: isDark ? '#080028' : '#f5f5f5' })
  }
  if (!jxEnv.scene) {
    watch(() => settings.appTheme, showBar, { immediate: true })
    addEvent(VpaEventName.VIEW_APPEAR, showBar)
  }
  addEvent(VpaEventName.VIEW_DISAPPEAR, () => {
    stopSpeak()
    useMsgList().setAllLoaded()
  })
}

/** By the level that the user has chosen for his texts. */
const sizes = [0.9375, 1, 1.1875, 1.375, 1.5, 1.5625]

/** Robots and summaries come as a sheet over the client's own page; everything else fills the window. */
function fitWindow({ api }: MobileClient) {
  const { top, bottom } = api.safeArea
  const isSheet = (isScene(SCENE_ROBOT_AI) || isScene(SCENE_PC_DIGEST_AI)) && api.systemType !== 'ios'
  const { classList, style } = document.body
  if (isSheet) classList.add(initParam.isDialog ? 'bodyRadius' : 'aiRobotBody')
  style.setProperty('--page-bottom', `${bottom}px`)
  if (!initParam.isDialog) style.setProperty('--safe-top', `${top}px`)
  api.getUserFontSize({
    success(answer) {
      const level = numberIn(fieldsOf(answer).level) ?? 1
      document.documentElement.dataset.fontLevel = String(level)
      style.zoom = String(sizes[level] ?? 1)
    },
  })
}

/** Cards hear of it, too. What windows tell one another is no event of the client. */
function hearClient({ api }: MobileClient) {
  const { SET_THEME: _theme, LONG_PRESS_TO_SPEAK: _hold, ...events } = VpaEventName
  for (const name of Object.values(events)) api.addEventListener({ name }, event => execEvent(name, event))
}

/** For as long as the page lives. */
export function followMobileClient(client: MobileClient): void {
  hearClient(client)
  fitWindow(client)
  followWindows(client)
  followKeyboard(client)
  followSight(client)
  void refreshLocation().catch(() => {})
}
