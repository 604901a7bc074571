import { debounceCall, throttleCall } from '#common/calls'
import { remoteCardOf } from '../cards/chooseCard'
import { loadCSS } from '../cards/remote/loadCode'
import { isSameDay } from '../facade/digestCache'
import { addEvent, execEvent } from '../facade/events'
import { getLanguage } from '../language'
import { mobileClient } from '../mobile/client'
import { mayUse } from '../mobile/permission'
import type { AnswerItem } from '../types'
import { mainListId, mainPlaceholderId, rootId, scrollToBottom } from '../util/answerList'
import { handleContextCopy, resolveHtmlAndText } from '../util/answerText'
import { processCallbackData } from '../util/callbacks'
import { onTenClicks } from '../util/continuousClick'
import { systemName } from '../util/system'
import { getData, setData } from '../util/values'
import { showVersion } from '../util/version'
import { initParam } from './initParam'

/** Cards follow the settings by these; the others come from the mobile client alone. */
export const VpaEventName = {
  VIEW_APPEAR: 'VIEW_APPEAR',
  VIEW_DISAPPEAR: 'VIEW_DISAPPEAR',
  ON_LINE: 'ON_LINE',
  OFF_LINE: 'OFF_LINE',
  INTERFACE_STYLE_CHANGED: 'INTERFACE_STYLE_CHANGED',
  SET_THEME: 'SET_THEME',
  LONG_PRESS_TO_SPEAK: 'LONG_PRESS_TO_SPEAK',
  KEYBOARD_SHOW: 'KEYBOARD_SHOW',
  KEYBOARD_HIDE: 'KEYBOARD_HIDE',
  TAKE_SCREENSHOT: 'TAKE_SCREENSHOT',
} as const

/** With the arguments of the last call. */
function throttle<Arguments extends unknown[]>(fn: (...values: Arguments) => void, wait: number) {
  let last: Arguments
  const run = throttleCall(() => fn(...last), wait)
  return (...values: Arguments) => {
    last = values
    run()
  }
}

/** The page's tools, as downloaded cards know them. */
export const cardUtil = {
  rootId,
  mainListId,
  mainPlaceholderId,
  VpaEventName,
  getData,
  setData,
  getGUID: () => crypto.randomUUID(),
  debounce: debounceCall,
  throttle,
  addEventListener: addEvent,
  sendEvent: execEvent,
  /** The desktop asks by itself, when something is used. */
  async checkPermissionV2(name: string) {
    const client = mobileClient()
    if (client) await mayUse(client.api, name)
  },
  getInitConfigFromNet: async () => initParam,
  processCallbackData,
  resolveHtmlAndText,
  handleContextCopy: (event: ClipboardEvent, text: () => string) => handleContextCopy(event, text()),
  scrollToBottom,
  loadCSS,
  isRemoteCard: (item: AnswerItem) => remoteCardOf(item) || undefined,
  useContinuousClick: onTenClicks,
  showVersion,
  getPCSystem: () => systemName(),
  getQueryParamValue: (name: string) => new URLSearchParams(location.search).get(name) ?? undefined,
  DialogSafeArea: () => false,
  isSameDay,
  getLanguage,
}
