import { lang } from '#common/language'
import { askShell } from '#common/shell'
import { Toast } from '#web/base'

/** Opens an address with the user's own program for it. A web page that none opens lies on the clipboard, and he is told. */
export async function openExternal(url: string) {
  const answer = await askShell('shell-openExternal', { url })
  if (answer?.via !== 'clipboard') return
  Toast({ message: lang('无法打开浏览器，链接已复制到剪贴板，请手动粘贴打开'), type: 'warn', duration: 5000 })
}
