import { nameToSave, nextName } from '#constant/fileNames'
import { askShell } from '#common/shell'
import { TransferState } from '#common/transfer'
import { currentTransfers } from '../transfer/transferHost'

/** Gives each name of a folder a place of its own, also where only signs differ that a disk does not know. */
export function ownNames() {
  const taken = new Set<string>()
  return (name: string) => {
    let free = nameToSave(name)
    while (taken.has(free.toLowerCase())) free = nextName(free)
    taken.add(free.toLowerCase())
    return free
  }
}

/** Places that were found for downloads which are not in the list yet. */
const promised = new Set<string>()
let last: Promise<unknown> = Promise.resolve()

/** A place that neither the disk nor another download has. `releasePaths` when the list knows of it. */
export function takeFreePath(path: string): Promise<string> {
  const found = last.then(async () => {
    // one that has failed may never come, and goes beside what has its place then
    const awaited = [...(currentTransfers()?.tree.downloadList ?? [])].filter(
      ({ state }) => state !== TransferState.EXCEPTION,
    )
    const free = await askShell('fs-unique-location', path, [...awaited.map(task => task.path), ...promised])
    promised.add(free)
    return free
  })
  last = found.catch(() => {})
  return found
}

/** Whether a place that the user has chosen is to be had: two downloads would write into one file. */
export function takePath(path: string): boolean {
  if (promised.has(path) || currentTransfers()?.tree.awaitedPaths().has(path)) return false
  promised.add(path)
  return true
}

export const releasePaths = (paths: readonly string[]) => paths.forEach(path => promised.delete(path))
