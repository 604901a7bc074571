import { envFlags } from '#common/appConfig'
import { lang } from '#common/language'
import { askShell } from '#common/shell'
import { showAuthDialog } from './showAuthDialog'

/** Macs show the screen only to programs that the user has allowed. He is asked to. */
export async function ensureScreenAccess(): Promise<boolean> {
  if (!envFlags.macos || (await askShell('get-screen-access-status')) === 'granted') return true
  showAuthDialog({
    title: lang('开启屏幕录制权限，才能进行投屏'),
    desc: lang(
      '投屏需要录制当前屏幕画面，请前往「系统设置 > 隐私与安全性 > 屏幕录制」开启权限，开启后请重启应用',
    ),
    img: '',
    onConfirm: () => void askShell('open-privacy-preferences', 'ScreenCapture'),
  })
  return false
}

const refused = ['denied', 'restricted', 'not determined']
export const hasBluetoothAccess = async (): Promise<boolean> =>
  !refused.includes(await askShell('get-bluetooth-access-status'))
