import { randomUUID } from 'node:crypto'
import { copyFile, open, rm } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { nextName } from '#constant/fileNames'
import { renameFile } from '#runtime/downloads/renameFile'

const codeOf = (error: unknown) => (error as NodeJS.ErrnoException).code

/** Holds the place, or the next free one beside it, with an empty file. */
async function claim(wanted: string): Promise<string> {
  for (let path = wanted; ; path = join(dirname(path), nextName(basename(path)))) {
    try {
      await (await open(path, 'wx')).close()
      return path
    } catch (error) {
      if (codeOf(error) !== 'EEXIST') throw error
    }
  }
}

/**
 * Gives a whole file its place, and answers with it. What has taken the place meanwhile stays, unless the user wants it
 * replaced: the file goes beside it, with a number in its name.
 */
export async function placeFile(from: string, wanted: string, { replaces = false } = {}): Promise<string> {
  const path = replaces ? wanted : await claim(wanted)
  try {
    await renameFile(from, path)
    return path
  } catch (error) {
    if (!replaces) await rm(path, { force: true })
    if (codeOf(error) !== 'EXDEV') throw error
  }
  // another disk takes a copy, under a short name first: the place never holds half a file, and may have a long one
  const copy = join(dirname(wanted), `${randomUUID()}.part`)
  try {
    await copyFile(from, copy)
    const place = await placeFile(copy, wanted, { replaces })
    await rm(from)
    return place
  } catch (error) {
    await rm(copy, { force: true })
    throw error
  }
}
