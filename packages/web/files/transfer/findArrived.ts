import { isError, serviceApi } from '#http'
import { isLibraryFolder, libraryFileName } from '../library/libraryFileName'
import { type QueuedTransfer } from './transferQueue'

/**
 * The library may have taken a file in without our hearing of it. Answers with its id when there is one of this name and
 * size at its place: sent once more, it would stand there twice.
 */
export async function findArrived({ relativePath = '', bindInfo }: QueuedTransfer, size: number) {
  const { dirId, groupId, dataFrom, ytenantId } = bindInfo
  const names = relativePath.split('/')
  let place = String(dirId || 0)
  for (const [depth, name] of names.entries()) {
    const scope = { ytenantId, extend: { groupId, dataFrom } }
    const reply = await serviceApi.file.getFileInfoByBids({ ...scope, bids: place })
    const isFile = depth === names.length - 1
    const found = isError(reply)
      ? undefined
      : reply[place]?.find(
          item => isLibraryFolder({ ...item }) !== isFile && libraryFileName({ ...item }) === name,
        )
    if (!found) return
    if (isFile) return Number(found.fileSize) === size ? found.fid : undefined
    place = found.fid
  }
}
