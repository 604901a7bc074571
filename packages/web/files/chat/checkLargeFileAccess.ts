/*
 * Refuses a download when the service answers an info request for a large document or picture with
 * an error, whose message is then shown to the user. Other files, and those without a fid, pass
 * without a request.
 */
import { type Fields, numberIn, textOf } from '#common/json'
import type { FileScope } from '#common/actions/files'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'
import { Toast } from '#web/base'

/** The service may keep large documents and pictures back. */
const guardedKinds = 'pdf ofd doc docx xls xlsx ppt pptx bmp png jpg jpeg tif tiff gif'.split(' ')
const largeFrom = 10 * 1024 * 1024

/**
 * A size of 0 falls through to longFileSize, and with neither present the result is 0, which stays
 * below largeFrom.
 */
export const sizeOf = ({ size, longFileSize }: Fields): number =>
  numberIn(size) || numberIn(longFileSize) || 0

export const tenantOf = ({ ytenantId, qz_id: space }: FileScope): string =>
  ytenantId || vuexBridge.getTenantIdBySpaceId(space ?? '')

/** Whether the file must not be downloaded; the user has been told why. */
export async function checkLargeFileAccess({ file, ...scope }: FileScope & { file: Fields }) {
  const fid = textOf(file.fid)
  const isGuarded = guardedKinds.includes(textOf(file.type) || textOf(file.fileExt))
  if (!fid || !isGuarded || sizeOf(file) <= largeFrom) return false
  const { entityType } = scope
  const reply = await serviceApi.file.getListFileInfo([fid], { entityType, ytenantId: tenantOf(scope) })
  if (!isError(reply)) return false
  Toast(reply.msg)
  return true
}
