import type { ComposerImage, EditorOperation } from './records'
import { imagesOf } from './content'

const lifetime = 24 * 60 * 60 * 1000

/**
 * The pictures behind the thumbnails in the text, by the thumbnails' addresses. They outlive the text, so that what was
 * cut in one conversation can be pasted in another.
 */
const images = new Map<string, ComposerImage>()

export const imageMap = {
  get: (url: string) => images.get(url),
  set: (image: ComposerImage) => void images.set(image.thumbImg.base64, image),
  delete: (url: string) => void images.delete(url),
  /** Those of a content. */
  of: (content: readonly EditorOperation[]): Record<string, ComposerImage> =>
    Object.fromEntries(
      imagesOf(content).flatMap(({ url }) => {
        const image = images.get(url)
        return image ? [[url, image]] : []
      }),
    ),
  restore(kept: Record<string, ComposerImage> = {}) {
    for (const image of Object.values(kept)) imageMap.set({ ...image, timestamp: Date.now() })
  },
  prune(now = Date.now()) {
    for (const [url, { timestamp }] of images) if (now - timestamp > lifetime) images.delete(url)
  },
}
