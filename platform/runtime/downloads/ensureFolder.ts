import { existsSync } from 'node:fs'
import { mkdir } from 'node:fs/promises'

/** Windows refuses to make the top folder of a disk, though it is there. */
export async function ensureFolder(path: string): Promise<void> {
  if (!existsSync(path)) await mkdir(path, { recursive: true })
}
