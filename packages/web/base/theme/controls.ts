import { provideGlobalConfig } from 'element-plus'
import zhCn from 'element-plus/es/locale/lang/zh-cn'
import { type App, shallowRef } from 'vue'

/** Pop-ups of the control library count upwards from here: above dialogs, below confirmations. */
const popupLayer = 20000

/** The words that the control library itself shows, such as the names of months. */
export const controlLocale = shallowRef(zhCn)

export function installControls(app: App) {
  provideGlobalConfig({ size: 'small', zIndex: popupLayer, locale: controlLocale.value }, app, true)
}

/** Pop-ups lie on the page body; for the panel that opened one, a click in it is a click inside. */
export const isControlPopup = (element: Element | null) =>
  !!element?.closest('.el-popper, .el-overlay, .el-message')
