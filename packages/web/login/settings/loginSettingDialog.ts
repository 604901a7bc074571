import { launch } from '#web/base'
import LoginSetting from './LoginSetting.vue'

const open: { close: () => void }[] = []

/** Where the client connects and how, before anybody signs in. */
export const loginSettingDialog = {
  show() {
    const dialog = launch(LoginSetting, {}, { closed: () => void open.splice(open.indexOf(dialog), 1) })
    open.push(dialog)
  },
  close: () => open.at(-1)?.close(),
}
