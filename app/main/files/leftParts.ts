import { createHash } from 'node:crypto'
import { mkdir, readFile, readdir, rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'

/**
 * Notes which unfinished downloads nobody goes on with after a restart. What an end without warning has left of them is
 * removed by the next start.
 */
export function createLeftParts(folder: string) {
  const noteOf = (part: string) => join(folder, createHash('sha256').update(part).digest('hex').slice(0, 32))

  async function removeLeft() {
    for (const name of await readdir(folder).catch(() => [])) {
      const note = join(folder, name)
      const part = await readFile(note, 'utf8')
      if (part.endsWith('.part')) await rm(part, { force: true })
      await rm(note, { force: true })
    }
  }
  // a disk that is not there now has its turn at the next start
  const removed = removeLeft().catch(() => {})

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
