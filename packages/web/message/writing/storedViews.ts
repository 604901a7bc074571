import { type Fields, numberIn, readFields, textOf } from '#common/json'
import { KWIMCache } from '#im/cache'
import { imageMap } from './imageMap'
import type { ComposerImage, EditorOperation } from './records'

/** A picture that the service has, as it can stand in the editor. */
export function storedImage(view: unknown): ComposerImage {
  const { path, name, size, width, height } = readFields(view)
  const file = {
    path: textOf(path),
    name: textOf(name),
    size: numberIn(size) ?? 0,
    width: numberIn(width) ?? 0,
    height: numberIn(height) ?? 0,
  }
  const base64 = KWIMCache.chat.getFileUrl(file.path) ?? ''
  const thumbImg = { base64, width: file.width, height: file.height }
  return { file, thumbImg, imageId: crypto.randomUUID(), timestamp: Date.now() }
}

/** The texts and pictures of a message as a composer would have copied them. */
export const contentOf = (views: readonly Fields[]): EditorOperation[] =>
  views.flatMap(({ type, data }, index) => {
    const lineBreak = index ? [{ insert: '\n' }] : []
    if (type !== 'textView' && type !== 'imageView') return []
    if (type === 'textView') return [...lineBreak, { insert: textOf(readFields(data).text) }]
    const image = storedImage(data)
    imageMap.set(image)
    return [...lineBreak, { insert: { image: { url: image.thumbImg.base64, imageId: image.imageId } } }]
  })
