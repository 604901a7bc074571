import { logger } from '#common/logger'
import { bridge } from '#common/shell'
import { vuexBridge } from '#common/vuexBridge'
import type { PictureRecord } from './pictureRecord'

/** A picture for the window that shows one after the other. */
export interface PictureEntry extends Partial<Omit<PictureRecord, 'width' | 'height' | 'size'>> {
  id: string
  path: string
  width?: number | string
  height?: number | string
  size?: number | string
  from: { id?: string; name?: string; photo?: string; dateline?: number | string }
}

/** Shows a picture large, in a window that leads to the others. By its type the window offers less. */
export function showPictures(
  curImg: PictureEntry,
  imgs: PictureEntry[],
  entityType?: number,
  type?: 'hideCollection',
) {
  logger.info({ message: '预览图片', extra: { id: curImg.id, count: imgs.length } })
  const imgData = { imgs: imgs.length ? imgs : [curImg], curImg, type }
  const body = { imgData, entityType, tenantId: vuexBridge.getTenantId() }
  void bridge()?.dataSync.sendToPreview('dataSync.imageData', { body })
}
