import type { ChatImage, LocalFile, Thumbnail } from '#common/chatUploads'
import { logger } from '#common/logger'
import { readFileAsDataUrl } from './fileObjects'

/** Width and height of a picture that fits into a square of that side. Small ones stay as they are. */
export function fitInto(side: number, { width, height }: { width: number; height: number }) {
  const scale = Math.min(1, side / Math.max(width, height))
  return { width: Math.round(width * scale), height: Math.round(height * scale), isScaled: scale < 1 }
}

async function copy(picture: ImageBitmap, side: number): Promise<Thumbnail> {
  const { width, height, isScaled } = fitInto(side, picture)
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')!
  // a JPEG knows no transparency: without a ground it would be black
  context.fillStyle = '#fff'
  context.fillRect(0, 0, width, height)
  context.drawImage(picture, 0, 0, width, height)
  const content = await canvas.convertToBlob({ type: 'image/jpeg', quality: isScaled ? 0.8 : 1 })
  return { base64: await readFileAsDataUrl(content), width, height }
}

/** A small and a middling copy of a picture. Rejects when it cannot be read. */
export async function makeImageThumbnails(file: LocalFile): Promise<Required<Omit<ChatImage, 'file'>>> {
  const picture = await createImageBitmap(file).catch((error: unknown) => {
    logger.error({ message: '加载file失败', extra: { name: file.name, error } })
    throw error
  })
  try {
    file.width = picture.width
    file.height = picture.height
    const [thumbImg, compressImg] = await Promise.all([copy(picture, 640), copy(picture, 1280)])
    return { thumbImg, compressImg }
  } finally {
    picture.close()
  }
}
