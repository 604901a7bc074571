import { isError, serviceApi } from '#http'
import type { LibraryFile } from '#http/file'
import { libraryFileName } from '../library/libraryFileName'
import { failureOf } from './failure'
import { type FileSyncRecord, isSameItem, isSameVersion, sizeIn } from './records'
import type { SyncStore } from './store'

/**
 * What the cloud has of a file whose path was lost and is there again. As it was sent, it is the same one, whatever
 * became of it in the cloud. Another one is a new file, unless what was sent stands elsewhere now: programs write beside
 * a file, and put that in its place. Of what earlier clients have sent, one is 'old' that may be what the cloud's came from.
 */
export async function findBack(store: SyncStore, record: FileSyncRecord, sourceVersion = '') {
  const root = store.rootOf(record)
  const left = store.leftAt(root, record.path)
  if (!root || !left?.fid) return
  const { fid, sentVersion, cloudVersionId, finishTime = 0 } = left
  const isMoved = (other: FileSyncRecord) =>
    isSameItem(other, left) && other.fid !== '' && isSameVersion(other.bindInfo.sentVersion, sentVersion)
  const isSame = isSameVersion(sentVersion, sourceVersion)
  if (sentVersion && !isSame && !store.within(root).some(isMoved)) return
  const reply = await serviceApi.file.getFileInfoByFids(fid)
  if (isError(reply)) return failureOf(reply)?.isPassing ? reply : undefined
  const { dataType, fileSize } = reply[fid] ?? {}
  // what was taken out of the library is described without its kind
  if (!dataType) return
  const file = { fid, cloudVersionId }
  if (isSame) return { file, isThere: true }
  // somebody may have gone on with it there
  const hasSize = Number(fileSize) === sizeIn(sentVersion ?? sourceVersion)
  if (sentVersion) return hasSize ? { file, isThere: false } : undefined
  if (Number(sourceVersion.split(' ')[1]) > finishTime) return
  return hasSize ? { file, isThere: true } : 'old'
}

/**
 * Who has the file's name in the cloud, where that may be the file itself. What the path has sent got another name if
 * somebody else's file had this one, or may have been renamed there since.
 */
export async function holderIn(bid = '', { name, bindInfo }: FileSyncRecord) {
  if (!bindInfo.isBinding) return
  const reply = await serviceApi.file.getFileInfoByBids({ bids: bid })
  if (isError(reply)) return failureOf(reply)?.isPassing ? reply : 'other'
  const files = Object.values(reply).flat() as LibraryFile[]
  const found = files.find(file => libraryFileName({ ...file }) === name)
  return found && Number(found.fileSize) === sizeIn(bindInfo.sentVersion) ? 'own' : 'other'
}
