import { $eventbus } from '#common/eventbus'
import { type Fields, fieldsOf, recordsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import { SourceType, type TransferBindInfo, TransferFileType, TransferType } from '#common/transfer'
import { vuexBridge } from '#common/vuexBridge'
import { isError } from '#http'
import { Toast } from '#web/base'
import { showTransferListToast } from '../chat/transferListToast'
import { expandLibraryFolders, itemOf } from './expandLibraryFolders'
import { libraryFileName } from './libraryFileName'
import { releasePaths, takeFreePath } from './freeNames'
import { baseName, separator } from '#web/shared/local-files/scanLocalPaths'
import { joinNavigationTitles } from './startLibraryUpload'
import { transferRecords } from './transferRecords'

/** At the top of the folder for downloads, with a name that nothing else has. */
async function placed(given: Fields) {
  const { downloadLocation } = vuexBridge.getLogonUserSettings()
  const wanted = libraryFileName(given).replaceAll(/[\\/]/g, '_')
  const path = await takeFreePath(`${downloadLocation}${separator}${wanted}`)
  const name = baseName(path)
  return itemOf(given, { name, path, relativePath: name, pid: '' })
}

/** Downloads files and whole folders of the document library. Pages send the request, too. */
export async function startLibraryDownload(request: Fields): Promise<void> {
  const given = Array.isArray(request.data) ? recordsOf(request.data) : [fieldsOf(request.data)]
  const files = given.filter(({ fid }) => textOf(fid))
  const [first] = files
  if (!first) return
  const scope = { ytenantId: textOf(first.ytenantId) || undefined, extend: fieldsOf(first.extend) }
  const bind: TransferBindInfo = {
    ...scope,
    entityType: textOf(first.entityType) || undefined,
    sourceType: SourceType.LIBRARY,
    ...(request.isShared ? { pid: textOf(first.pid) } : {}),
    versionId: textOf(first.versionId) || undefined,
  }
  const items = await Promise.all(files.map(placed))
  try {
    await expandLibraryFolders(
      items.filter(({ fileType }) => fileType === TransferFileType.FOLDER),
      scope,
    )
    const transferType = TransferType.DOWNLOAD
    const navigation = joinNavigationTitles(request.navigation)
    const allFiles = transferRecords(items, { bind, navigation, transferType })
    $eventbus.$emit('addTransferFile', {
      allFiles,
      rootFiles: allFiles.filter(({ pid }) => !pid),
      transferType,
    })
    if (!request.fromBrowser) showTransferListToast()
  } catch (error) {
    if (!isError(error)) throw error
    Toast(error.response.msg || error.msg || lang('获取文件异常'))
  } finally {
    releasePaths(items.map(({ path }) => path))
  }
}
