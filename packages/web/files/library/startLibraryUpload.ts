import { recordsOf, textOf } from '#common/json'
import type { LibraryUploadRequest, ScannedEntry } from '#common/library'
import { isError, serviceApi } from '#http'
import { Toast } from '#web/base'
import { addUploadTasks } from './addUploadTasks'
import { askAboutDuplicates } from './askAboutDuplicates'
import { applyChoices } from './duplicates'
import { chooseLocalPaths } from '#web/shared/local-files/chooseLocalPaths'
import { UnreadableFolder, scanLocalPaths } from '#web/shared/local-files/scanLocalPaths'

/** The folders of the library down to a place. */
export const joinNavigationTitles = (folders: unknown): string =>
  recordsOf(folders)
    .map(({ title }) => textOf(title))
    .join(' > ')

/** Files whose names are taken wait for the user's decision. Nothing when he uploads none of all. */
async function withoutDuplicates(items: ScannedEntry[], request: LibraryUploadRequest) {
  const { dataFrom, dirId, yorgId, orgId, groupId, fromId, ytenantId } = request
  const reply = await serviceApi.file.duplicateNameCheck({
    fileList: items,
    dataFrom,
    bid: dirId,
    yorgId: yorgId ?? orgId,
    groupId: groupId ?? fromId,
    ytenantId,
  })
  const taken = isError(reply) ? [] : (reply.checkResult ?? []).filter(({ duplicateFlag }) => duplicateFlag)
  if (!taken.length) return items
  const choices = await askAboutDuplicates(taken)
  return choices && applyChoices(items, choices)
}

/** Uploads files and folders of the disk into the document library. */
export async function startLibraryUpload(request: LibraryUploadRequest): Promise<void> {
  const { type = '', fileList = [] } = request
  const isChosen = type === 'file' || type === 'folder'
  const paths = isChosen ? await chooseLocalPaths(type) : fileList
  if (!paths.length) return
  try {
    const items = await scanLocalPaths(paths)
    const wanted = type === 'folder' ? items : await withoutDuplicates(items, request)
    if (wanted?.length) await addUploadTasks(wanted, request)
  } catch (error) {
    if (!(error instanceof UnreadableFolder)) throw error
    Toast({ message: error.message, type: 'fail' })
  }
}
