/*
 * Gathers the pictures of a composer text, turns each into an entry with its name, size, sender
 * and time, and sends the whole list to the preview window together with the one to show first.
 * Pictures known to imageMap bring their file, whose content travels as a data URL; others travel
 * by address alone.
 */
import { logger } from '#common/logger'
import { bridge } from '#common/shell'
import { vuexBridge } from '#common/vuexBridge'
import { KWIMCache } from '#im/cache'
import { readFileAsDataUrl } from '#web/base'
import { imageMap } from '#web/message/writing/imageMap'
import type { EditorOperation, ImageEmbed } from '#web/message/writing/records'
import { imagesOf } from '#web/message/writing/content'

/** As the viewer shows it; `imageId` leads an edited picture back to its place. */
async function entryOf({ url, imageId }: ImageEmbed, isEdit: boolean) {
  const image = imageMap.get(url)
  const file = image?.file
  const { photo, name: writer } = vuexBridge.getLogonUser() ?? {}
  return {
    isEdit,
    imageId: image?.imageId ?? imageId,
    path: file instanceof File ? await readFileAsDataUrl(file) : url,
    name: file?.name ?? '',
    type: file instanceof File ? file.type : '',
    size: file?.size ?? 0,
    from: { photo, name: writer, dateline: KWIMCache.clock.now() },
  }
}

/** Shows a picture of the text large, in a window that leads to the others. */
export async function previewImages(content: EditorOperation[], url: string, isEdit = false): Promise<void> {
  logger.info({ message: '富文本编辑器点击右键预览图片', extra: { action: isEdit ? '编辑' : '查看原图' } })
  const images = imagesOf(content)
  const imgs = await Promise.all(images.map(image => entryOf(image, isEdit)))
  // The first picture with this address is taken, so one that stands twice in the text opens at
  // its first place. For an address that is not in the content findIndex gives -1, the entry is
  // undefined and nothing is sent.
  const curImg = imgs[images.findIndex(image => image.url === url)]
  if (!curImg) return
  const body = {
    imgData: { imgs, curImg, type: isEdit ? 'edit' : 'view_edit' },
    tenantId: vuexBridge.getTenantId(),
  }
  void bridge()?.dataSync.sendToPreview('dataSync.imageData', { body })
}
