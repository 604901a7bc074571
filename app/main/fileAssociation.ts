import { execFile } from 'node:child_process'
import type { Logger } from '#main/types'

/** Windows: files with the ending open with the program and show its icon. */
export function autoConvert(
  logger: Logger,
  { exePath, fileName, exeIcon }: { exePath: string; fileName: string; exeIcon: string },
) {
  const write = (subKey: string, value: string) =>
    execFile(
      'reg',
      ['add', `HKEY_CURRENT_USER\\Software\\Classes\\${fileName}\\${subKey}`, '/ve', '/d', value, '/f'],
      { windowsHide: true },
      error => error && logger.error('注册表命令执行失败', { error: error.message }),
    )
  write('shell\\open\\command', `"${exePath}" "%1"`)
  write('DefaultIcon', `"${exeIcon}" `)
}
