/*
 * Builds the tree below library folders for a download. Each round asks the service for the
 * contents of all folders of one level, hangs the children onto those folders in place, and goes
 * on with the folders found among them until a level has none. The paths grow from the parent's,
 * so the top items need their final `path` before the call.
 */
import { type Fields, numberIn, recordsOf, textOf } from '#common/json'
import { TransferFileType } from '#common/transfer'
import { ServiceError, isError, serviceApi } from '#http'
import { ownNames } from './freeNames'
import { isLibraryFolder, libraryFileName } from './libraryFileName'
import { separator } from '#web/shared/local-files/scanLocalPaths'
import type { TransferItem } from './transferRecords'

/** Folders in one question. */
const portion = 200

/** What a download knows of a file or folder of the library. */
export const itemOf = (
  given: Fields,
  place: Pick<TransferItem, 'name' | 'path' | 'relativePath' | 'pid'>,
) => {
  const isFolder = isLibraryFolder(given)
  return {
    ...place,
    fileId: crypto.randomUUID(),
    fid: textOf(given.fid),
    fileType: isFolder ? TransferFileType.FOLDER : TransferFileType.FILE,
    extension: isFolder ? 'folder' : textOf(given.fileExt),
    size: isFolder ? 0 : Math.trunc(numberIn(given.fileSize) ?? 0),
    dataCenterHost: textOf(given.dataCenterHost) || undefined,
  } satisfies TransferItem
}

interface Scope {
  ytenantId?: string
  extend?: object
}

async function childrenOf(folders: readonly TransferItem[], scope: Scope, isTop: boolean) {
  // 450 folders make three lots of 200, 200 and 50, asked at the same time.
  const lots = Array.from({ length: Math.ceil(folders.length / portion) }, (_, lot) =>
    folders.slice(lot * portion, (lot + 1) * portion),
  )
  const replies = await Promise.all(
    lots.map(lot => {
      // Folders without a `fid` are left out of the question. A lot with none at all yields an
      // error in place of a reply, which the check below treats like a refusal of the service.
      const bids = lot.flatMap(({ fid }) => fid || []).join()
      if (!bids) return new ServiceError({ code: 'ERR_REQUEST', message: '参数错误' })
      return serviceApi.file.getFileInfoByBids({ ...scope, bids, topFlag: isTop ? 1 : '' })
    }),
  )
  const failure = replies.find(isError)
  // One failed lot fails the whole, as the download would otherwise lack files without notice.
  if (failure) throw failure
  // Each reply maps a folder's `fid` to its contents, so the lots can be merged into one object.
  return Object.assign({}, ...replies) as Fields
}

/** Finds out what lies in folders of the library, one level after the other. Rejects with the service's error. */
export async function expandLibraryFolders(top: readonly TransferItem[], scope: Scope): Promise<void> {
  for (let level = top; level.length;) {
    // `level` is the given array itself only in the first round; later rounds work on new arrays,
    // so `topFlag` is set just once.
    const found = await childrenOf(level, scope, level === top)
    level = level.flatMap(folder => {
      // A new one for each folder: names have to differ within a folder, not across the tree.
      const nameFor = ownNames()
      folder.children = recordsOf(found[folder.fid ?? '']).map(given => {
        const name = nameFor(libraryFileName(given))
        return itemOf(given, {
          name,
          pid: folder.fileId,
          path: folder.path + separator + name,
          relativePath: `${folder.relativePath}${separator}${name}`,
        })
      })
      return folder.children.filter(({ fileType }) => fileType === TransferFileType.FOLDER)
    })
  }
}
