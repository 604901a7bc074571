import { type Fields, fieldsOf, numberIn, textOf } from '#common/json'
import { lang } from '#common/language'
import { isError, serviceApi } from '#http'
import type { ChatFile } from '#http/file'
import { Toast } from '#web/base'
import { type ChosenFolder, pickLibraryFolder } from './libraryPages'

/** A file of a chat or a library, as the document service takes it over. */
const chatFileOf = (file: Fields): ChatFile => ({
  fid: textOf(file.fid),
  path: textOf(file.path),
  name: textOf(file.name) || textOf(file.title),
  type: textOf(file.type) || textOf(file.fileExt),
  size: numberIn(file.size),
})

/** Says whether the library has them. The user has been told. */
export async function copyToLibrary(folder: ChosenFolder, files: readonly Fields[]): Promise<boolean> {
  const reply = await serviceApi.file.transferToLibrary(folder, files.map(chatFileOf))
  if (isError(reply)) Toast(reply.msg)
  else Toast({ message: lang('转存成功'), type: 'success' })
  return !isError(reply)
}

/** Lets the user choose a folder of the document library for a file, or for what a message holds. */
export async function saveToLibrary(request: {
  entityType?: unknown
  groupId?: string
  file?: Fields
  message?: object
}): Promise<void> {
  const folder = await pickLibraryFolder(request)
  if (!folder) return
  const file = request.file ?? fieldsOf(fieldsOf(fieldsOf(request.message).data).content)
  await copyToLibrary(folder, [file])
}
