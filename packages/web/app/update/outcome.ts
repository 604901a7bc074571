import { refusals } from '#constant/upgrade'
import { lang } from '#common/language'
import { Toast, confirm, useUpdaterStore } from '#web/base'

/** A release that must be installed covers all else, so its own dialog has to say what has come of it. */
function tellInDialog(trouble: string) {
  const { info, setUpgradeInfo } = useUpdaterStore()
  const isShown = info.force && !info.isPutOff
  if (isShown) setUpgradeInfo({ trouble })
  return isShown
}

export const tellOutcome = (text: string) => void (tellInDialog(text) || Toast(text))

/** Where no program opens the installer. One that nobody can check is no matter for the user. */
export function askToInstall(path: string, isChecked: boolean) {
  const message = isChecked
    ? lang('请手动安装更新包：<%=path%>', { path })
    : lang('更新包无法校验，未能安装。请联系为您维护电脑的管理员')
  if (!tellInDialog(message)) confirm({ message, noCancel: true })
}

/** Why a package was not taken, where that is known. */
export const refusalIn = (reason: unknown) =>
  Object.values(refusals).find(text => text === (reason instanceof Error ? reason.message : reason))
