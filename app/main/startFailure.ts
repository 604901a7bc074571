import { errorText } from '#constant/errorText'
import { isOutOfRoom } from '#runtime/downloads/diskRoom'
import { openDesktop } from '#runtime/desktop/openDesktop'
import { RuntimeError } from '#runtime/errors'
import type { Dialogs } from '#runtime/types'

/** Answers whether the user wants the client back. */
export const offerRestart = async (
  dialogs: Dialogs,
  message: string,
  {
    detail,
    translate = (text: string) => text,
  }: { detail?: string; translate?: (text: string) => string } = {},
) => {
  const buttons = [translate('重新启动'), translate('退出')]
  return (await dialogs.ask({ type: 'error', message, detail, buttons, cancelled: 1 })) === 0
}

const isDiskFull = (error: unknown) =>
  isOutOfRoom(error) || (error instanceof RuntimeError && error.name === 'DiskFull')

/** The last word of a client that cannot open its window. It comes before any page has told the user's language. */
export async function tellStartFailure(error: unknown, options: { profile: string; headless: boolean }) {
  const desktop = await openDesktop(options)
  const { dialogs, application } = desktop
  const isWanted = isDiskFull(error)
    ? await offerRestart(dialogs, '磁盘空间不足，请清理后重试')
    : await offerRestart(dialogs, '客户端无法启动', { detail: errorText(error) })
  if (isWanted) application.launch([process.execPath, ...process.argv.slice(1)])
  await desktop.close()
}
