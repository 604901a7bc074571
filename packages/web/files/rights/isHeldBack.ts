import { type Fields, textOf } from '#common/json'
import type { FileScope } from '#common/actions/files'
import { isError, serviceApi } from '#http'
import { Toast } from '#web/base'
import { sizeOf, tenantOf } from '../chat/fileFields'

/** The service may keep large documents and pictures back. */
const guardedKinds = 'pdf ofd doc docx xls xlsx ppt pptx bmp png jpg jpeg tif tiff gif'.split(' ')
const largeFrom = 10 * 1024 * 1024

/**
 * Whether a large file must not be downloaded; the user has been told why. It is the second gate and stands before all
 * that leaves a chat. The first, `validateFilesForAction`, is for what is sent as a file; pictures and videos go without.
 */
export async function isHeldBack({ file, ...scope }: FileScope & { file: Fields }) {
  const fid = textOf(file.fid)
  const isGuarded = guardedKinds.includes(textOf(file.type) || textOf(file.fileExt))
  if (!fid || !isGuarded || sizeOf(file) <= largeFrom) return false
  const { entityType } = scope
  const reply = await serviceApi.file.getListFileInfo([fid], { entityType, ytenantId: tenantOf(scope) })
  if (!isError(reply)) return false
  Toast(reply.msg)
  return true
}
