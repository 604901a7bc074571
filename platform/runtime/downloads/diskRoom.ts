import { rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/** A full disk, and a user who has used up his part of it. */
export const isOutOfRoom = (error: unknown): boolean =>
  ['ENOSPC', 'EDQUOT'].includes(String((error as NodeJS.ErrnoException).code))

/** Whether another small file finds room in the folder. */
export function hasRoom(folder: string): boolean {
  const file = join(folder, `room-${process.pid}`)
  try {
    writeFileSync(file, Buffer.alloc(65_536))
    return true
  } catch (error) {
    if (isOutOfRoom(error)) return false
    throw error
  } finally {
    rmSync(file, { force: true })
  }
}
