import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join, relative, sep } from 'node:path'
import { zip } from '#main/files/archive'
import { type Logger } from '#main/types'

/**
 * Packs files and posts them to the service that gathers logs. False when they could not be packed, an empty record
 * when they could not be sent, else what the service answers.
 */
export async function toZORP(
  files: readonly string[],
  baseFolder: string,
  source: string,
  { address, logger }: { address: string; logger: Logger },
): Promise<false | string | Record<string, never>> {
  const folder = await mkdtemp(join(tmpdir(), 'korvane-logs-'))
  const output = join(folder, 'logs.zip')
  try {
    try {
      const parts = files.map(path => ({ path, name: relative(baseFolder, path).split(sep).join('/') }))
      await zip({ output, files: parts })
    } catch (error) {
      logger.error('日志打包失败', { source, error })
      return false
    }
    if (!address) return {}
    const form = new FormData()
    form.append('source', source)
    form.append('file', new Blob([await readFile(output)], { type: 'application/zip' }), 'logs.zip')
    try {
      return await (await fetch(address, { method: 'POST', body: form })).text()
    } catch (error) {
      logger.error('日志上传失败', { source, error })
      return {}
    }
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}
