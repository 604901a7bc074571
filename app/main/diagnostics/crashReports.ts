import { readdir, readFile, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { hasRandomName } from '#constant/fileNames'
import type { Fetch } from '#main/netProxy'
import type { Logger } from '#main/types'

/** So many stay on the disk; the oldest go. */
const mostKept = 10

interface Parts {
  /** Where the browser leaves a dump for each process that crashed. */
  folder: string | undefined
  /** Without an address the dumps stay where they are. */
  address: string
  version: string
  logger: Logger
  fetch: Fetch
}

async function dumpsIn(folder: string) {
  const names = (await readdir(folder)).filter(name => name.endsWith('.dmp') && hasRandomName(name))
  const dumps = await Promise.all(
    names.map(async name => ({ path: join(folder, name), time: (await stat(join(folder, name))).mtimeMs })),
  )
  return dumps.toSorted((a, b) => b.time - a.time).map(({ path }) => path)
}

const forget = (dump: string) =>
  Promise.all([dump, dump.replace(/dmp$/, 'meta')].map(path => rm(path, { force: true })))

/** Sends what crashed in earlier runs. What cannot be sent waits for the next one. */
export async function sendCrashReports({ folder, address, version, logger, fetch }: Parts) {
  const dumps = folder ? await dumpsIn(folder) : []
  await Promise.all(dumps.splice(mostKept).map(forget))
  if (!address) return
  for (const dump of dumps) {
    const form = new FormData()
    form.append('version', version)
    form.append('upload_file_minidump', new Blob([await readFile(dump)]), 'crash.dmp')
    const { ok, status } = await fetch(address, { method: 'POST', body: form })
    if (!ok) return logger.warn('崩溃报告上传失败', { status })
    await forget(dump)
  }
}
