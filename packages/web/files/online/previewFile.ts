import type { Fields } from '#common/json'
import { logger } from '#common/logger'
import { getFileDetailUrl } from '#http/callbacks/cloudFiles'
import { addressFor, cloudFileOf, openFilePage } from './space'

/** Opens the page of the document service that shows a file. */
export async function previewFile(file: Fields): Promise<void> {
  try {
    await openFilePage(file, await addressFor(file, getFileDetailUrl(cloudFileOf(file))))
  } catch (error) {
    logger.error({ message: '预览文件失败', extra: { fid: file.fid, error } })
  }
}
