import { randomUUID } from 'node:crypto'
import { rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { formatDate } from '#main/formatDate'
import type { BrelWindow, Shell } from '#main/types'
import { renameFile } from '#runtime/downloads/renameFile'

/** What it replaces stays until all of it is there: a full disk takes half a picture. */
async function write(path: string, picture: Uint8Array) {
  const draft = join(dirname(path), `${randomUUID()}.part`)
  try {
    await writeFile(draft, picture)
    await renameFile(draft, path)
  } catch (error) {
    await rm(draft, { force: true })
    throw error
  }
}

/** Asks where a picture of the screen goes, and again when it could not be written there: nobody else has it. */
export async function savePicture(
  { runtime, loggers, getLang }: Pick<Shell, 'runtime' | 'loggers' | 'getLang'>,
  picture: Uint8Array,
  caller: BrelWindow | undefined,
) {
  const parent = caller?.isDestroyed() ? undefined : caller?.nativeWindow
  const { dialogs, application } = runtime.desktop
  const name = `JX_${formatDate(new Date(), 'YYYYMMDDHHMMSS')}.jpeg`
  let path: string | undefined
  do {
    path = undefined
    try {
      path = await dialogs.save({
        defaultPath: join(application.folder('downloads'), name),
        filters: [{ name: 'Images', extensions: ['jpeg', 'jpg', 'gif'] }],
        parent,
      })
      if (path) await write(path, picture)
      return
    } catch (error) {
      loggers.logger.error('保存截图失败', { error })
      await dialogs.ask({
        type: 'error',
        title: getLang('错误'),
        message: getLang('保存截图错误，详情为') + String(error),
        buttons: [getLang('确定')],
        parent,
      })
    }
  } while (path)
}
