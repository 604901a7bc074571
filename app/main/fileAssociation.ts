import type { Logger } from '#main/types'
import { writeValue } from '#runtime/desktop/windows/registryTool'

/** Windows: files with the ending open with the program and show its icon. */
export function autoConvert(
  logger: Logger,
  { exePath, fileName, exeIcon }: { exePath: string; fileName: string; exeIcon: string },
) {
  const write = (subKey: string, value: string) =>
    writeValue(`HKCU\\Software\\Classes\\${fileName}\\${subKey}`, '', value).catch((error: Error) =>
      logger.error('注册表命令执行失败', { error: error.message }),
    )
  write('shell\\open\\command', `"${exePath}" "%1"`)
  write('DefaultIcon', `"${exeIcon}" `)
}
