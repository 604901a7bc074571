import './theme/controlStyles'
import './theme/variables.css'
import './theme/controls.css'
import './theme/base.css'
import 'virtual:icons.css'
import type { App } from 'vue'
import { logger } from '#common/logger'
import { hearShell } from '#common/shell'
import { Toast } from './components/toast/toast'
import { followCutTexts } from './cutTexts'
import { followLanguage } from './documentLanguage'
import { followDoubleClicks } from './doubleClick'
import { followLateKeys } from './lateKeys'
import { followLatePresses } from './latePresses'
import { guardPictures } from './guardPictures'
import { setLaunchApp } from './launch'
import { installControls } from './theme/controls'
import { followThemeType } from './theme/themeType'
import { followUser } from './userPlace'

/** What goes wrong in a component goes to the page's log. Without a shell there is none, and the browser shows it. */
function logErrors(app: App) {
  if (!globalThis.logger) return
  app.config.errorHandler = (error, _component, place) =>
    logger.error({ message: '页面组件异常', extra: { error, place } })
}

/** Every page program calls this once, before it mounts: `app.use(kit)`. */
export const kit = {
  install(app: App) {
    logErrors(app)
    guardPictures()
    // before whatever else hears the hand
    followLatePresses()
    followLateKeys()
    followDoubleClicks()
    followThemeType()
    followLanguage()
    installControls(app)
    setLaunchApp(app)
    followUser()
    followCutTexts()
    hearShell({ 'desktop-refused': message => void Toast({ message, type: 'fail', duration: 5000 }) })
  },
}
