import { getFileExtension } from '#common/text'
import { askShell, runCommand } from '#common/shell'

/** The system would run these. */
const programs = 'exe bat cmd com msi scr lnk js vbs ps1 sh desktop'.split(' ')

const local = (action: 'shell-openItem' | 'shell-showItemInFolder', fullPath: string) =>
  void runCommand(action, { fullPath })

/** With the system's program. A program itself is only shown in its folder. Fails for a file that has gone. */
export async function openSavedFile(path: string) {
  if (!path || !(await askShell('fs-exists', path))) throw new Error('打开文件失败')
  local(programs.includes(getFileExtension(path)) ? 'shell-showItemInFolder' : 'shell-openItem', path)
}

export async function showSavedFileInFolder(path: string) {
  if (!path || !(await askShell('fs-exists', path))) throw new Error('打开文件夹失败')
  local('shell-showItemInFolder', path)
}
