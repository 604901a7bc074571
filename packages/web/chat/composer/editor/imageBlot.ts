/*
 * Lets Quill hold a picture as one embedded unit: the address and id from the content become an
 * img element, and the same pair is read back from it.
 */
import Quill, { Parchment } from 'quill'
import type { ImageEmbed } from '#web/message/writing/records'

/** A picture in the text. */
class ImageBlot extends Parchment.EmbedBlot {
  static override blotName = 'image'
  static override tagName = 'IMG'
  static override className = 'composer-image'

  static override create({ url, imageId }: ImageEmbed) {
    const node = super.create() as HTMLImageElement
    node.src = url
    // HTML elements lowercase attribute names on writing and reading, so both sides meet.
    node.setAttribute('imageId', imageId)
    node.draggable = false
    return node
  }

  static override value(node: Element): ImageEmbed {
    return { url: node.getAttribute('src') ?? '', imageId: node.getAttribute('imageId') ?? '' }
  }
}

export const registerImageBlot = () => Quill.register('formats/image', ImageBlot, true)
