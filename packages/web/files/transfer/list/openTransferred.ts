import { isProgram } from '#common/isProgram'
import { lang } from '#common/language'
import { askShell, runCommand } from '#common/shell'
import type { LiveTransfer } from '#common/transfer'
import { Toast } from '#web/base'

/** Opens a file, or shows it in its folder. Programs are only shown, never started. */
export async function openTransferred({ path }: LiveTransfer, way: 'file' | 'place') {
  if (!(await askShell('fs-exists', path))) return void Toast(lang('文件已被移除或损坏，请重新下载！'))
  const isShown = way === 'place' || isProgram(path)
  runCommand(isShown ? 'shell-showItemInFolder' : 'shell-openItem', { fullPath: path })
}
