import { isProgram } from '#common/isProgram'
import { askShell, runCommand } from '#common/shell'

const local = (action: 'shell-openItem' | 'shell-showItemInFolder', fullPath: string) =>
  void runCommand(action, { fullPath })

/** With the system's program. A program itself is only shown in its folder. Fails for a file that has gone. */
export async function openSavedFile(path: string) {
  if (!path || !(await askShell('fs-exists', path))) throw new Error('打开文件失败')
  local(isProgram(path) ? 'shell-showItemInFolder' : 'shell-openItem', path)
}

export async function showSavedFileInFolder(path: string) {
  if (!path || !(await askShell('fs-exists', path))) throw new Error('打开文件夹失败')
  local('shell-showItemInFolder', path)
}
