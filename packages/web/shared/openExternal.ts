import { own } from '#common/json'
import { lang } from '#common/language'
import { askShell } from '#common/shell'
import { Toast } from '#web/base'

/** How an address went to no program. Pages, mail and calls lie on the clipboard then. */
const refusals = {
  clipboard: '链接无法打开，已复制到剪贴板',
  none: '链接无法打开，可能没有安装对应的程序',
}

/** Tells the user when no program has taken an address. */
export function tellRefusal(answer?: { via: string }) {
  const refusal = own(refusals, answer?.via)
  if (refusal) Toast({ message: lang(refusal), type: 'warn', duration: 5000 })
}

/** Opens an address with the user's own program for it, and tells him when there is none. */
export const openExternal = async (url: string) => tellRefusal(await askShell('shell-openExternal', { url }))
