import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join, relative, sep } from 'node:path'
import { zip } from '#main/files/archive'
import type { Fetch } from '#main/netProxy'
import type { Logger } from '#main/types'

/**
 * Packs files and posts them to the service that gathers logs. Answers what the service says, or false when they did
 * not get there.
 */
export async function toZORP(
  files: readonly string[],
  baseFolder: string,
  source: string,
  { address, logger, fetch }: { address: string; logger: Logger; fetch: Fetch },
): Promise<false | string> {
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
    if (!address) return false
    const form = new FormData()
    form.append('source', source)
    form.append('file', new Blob([await readFile(output)], { type: 'application/zip' }), 'logs.zip')
    try {
      const reply = await fetch(address, { method: 'POST', body: form })
      if (reply.ok) return await reply.text()
      logger.error('日志上传失败', { source, status: reply.status })
      return false
    } catch (error) {
      logger.error('日志上传失败', { source, error })
      return false
    }
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}
