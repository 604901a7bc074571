import { fieldsOf, numberIn, textOf } from '#common/json'

/** A picture as a message holds it. */
export interface PictureRecord {
  path: string
  attachId: string
  name: string
  type: string
  width?: number
  height?: number
  size?: number
  isSticker: boolean
  stickerName: string
  stickerId: string
}

export function readPicture(content: unknown): PictureRecord {
  const { path, attachId, name, type, width, height, size, ...sticker } = fieldsOf(content)
  return {
    path: textOf(path) || textOf(attachId),
    attachId: textOf(attachId),
    name: textOf(name),
    type: textOf(type),
    width: numberIn(width),
    height: numberIn(height),
    size: numberIn(size),
    isSticker: Boolean(sticker.isSticker),
    stickerName: textOf(sticker.stickerName),
    stickerId: textOf(sticker.stickerId),
  }
}
