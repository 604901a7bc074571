import { provideGlobalConfig } from 'element-plus'
import zhCn from 'element-plus/es/locale/lang/zh-cn'
import { type App, shallowRef } from 'vue'
import { layers } from '../layers'

/** The words that the control library itself shows, such as the names of months. */
export const controlLocale = shallowRef(zhCn)

export function installControls(app: App) {
  provideGlobalConfig({ size: 'small', zIndex: layers.controls, locale: controlLocale.value }, app, true)
}

/** Pop-ups lie on the page body; for the panel that opened one, a click in it is a click inside. */
export const isControlPopup = (element: Element | null) =>
  !!element?.closest('.el-popper, .el-overlay, .el-message')

/** Whether a drop-down, a picker or the like is open; hints do not count. */
export const isControlPopupOpen = () =>
  [...document.querySelectorAll('.el-popper:not(.is-dark)')].some(popup => popup.checkVisibility())
