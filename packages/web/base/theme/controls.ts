import { dayjs, provideGlobalConfig } from 'element-plus'
import en from 'element-plus/es/locale/lang/en'
import zhCn from 'element-plus/es/locale/lang/zh-cn'
import zhTw from 'element-plus/es/locale/lang/zh-tw'
import type { App } from 'vue'
import { vuexBridge } from '#common/vuexBridge'
import { layers } from '../layers'

/** The words that the control library itself shows, such as the names of months, by the page's language. */
function wordsOf(alias = 'zh_CN') {
  if (alias === 'zh_CN') return zhCn
  return alias === 'zh_TW' ? zhTw : en
}

export function installControls(app: App) {
  const config = {
    size: 'small',
    zIndex: layers.controls,
    // read by each control as it draws, so that open pages follow a change of language
    get locale() {
      return wordsOf(vuexBridge.getLanguage().alias)
    },
  } as const
  provideGlobalConfig(config, app, true)
  // calendars of all languages follow this one, for want of their own
  dayjs.Ls.en!.weekStart = 1
}

/** For calendars: in a small window they rather cover their field than run out of it. */
export const withinWindow = {
  modifiers: [{ name: 'preventOverflow', options: { altAxis: true, tether: false } }],
}

/** Pop-ups lie on the page body; for the panel that opened one, a click in it is a click inside. */
export const isControlPopup = (element: Element | null) =>
  !!element?.closest('.el-popper, .el-overlay, .el-message')

/** Whether a drop-down, a picker or the like is open; hints do not count. */
export const isControlPopupOpen = () =>
  [...document.querySelectorAll('.el-popper:not(.is-dark)')].some(popup => popup.checkVisibility())
