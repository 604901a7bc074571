import { createHash } from 'node:crypto'
import { access, mkdir, readFile, readdir, rm, stat, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'

/**
 * Notes which unfinished downloads nobody goes on with after a restart. What an end without warning has left of them is
 * removed by the next start.
 */
export function createLeftParts(folder: string) {
  const noteOf = (part: string) => join(folder, createHash('sha256').update(part).digest('hex').slice(0, 32))

  async function removeNoted(note: string) {
    const part = await readFile(note, 'utf8')
    await access(dirname(part))
    if (part.endsWith('.part')) await rm(part, { force: true })
    await rm(note, { force: true })
  }
  async function removeLeft() {
    const names = (await readdir(folder).catch(() => [])).filter(name => /^[\da-f]{32}$/.test(name))
    // what lies on a disk that is not there now has its turn at a later start
    await Promise.allSettled(names.map(name => removeNoted(join(folder, name))))
  }
  const removed = removeLeft()

  return {
    async note(part: string) {
      await removed
      await mkdir(folder, { recursive: true })
      await writeFile(noteOf(part), part)
    },
    /** The download has ended. What failed may lie there still, for the next try. */
    async ended(part: string) {
      const isLeft = await stat(part).then(
        () => true,
        () => false,
      )
      if (!isLeft) await rm(noteOf(part), { force: true })
    },
  }
}
