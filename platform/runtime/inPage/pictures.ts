import type { Port } from '#runtime/inPage/port'

interface Target {
  width?: number
  height?: number
  type?: 'png' | 'jpeg'
  quality?: number
}

async function decode(bytes: Uint8Array<ArrayBuffer>) {
  const isMarkup = bytes[0] === 0x3c || bytes[0] === 0xef
  const url = URL.createObjectURL(new Blob([bytes], isMarkup ? { type: 'image/svg+xml' } : {}))
  try {
    const picture = new Image()
    picture.src = url
    await picture.decode()
    return picture
  } finally {
    URL.revokeObjectURL(url)
  }
}

/** The shell has no way to draw; the pages do it. */
export function offerPictures(port: Port) {
  port.offer({
    async pictureSize(bytes: Uint8Array<ArrayBuffer>) {
      const { naturalWidth: width, naturalHeight: height } = await decode(bytes)
      return { width, height }
    },
    async convertPicture(bytes: Uint8Array<ArrayBuffer>, { width, height, type = 'png', quality }: Target) {
      const picture = await decode(bytes)
      const { naturalWidth, naturalHeight } = picture
      const scale = width ? width / naturalWidth : height ? height / naturalHeight : 1
      const canvas = new OffscreenCanvas(
        Math.max(1, Math.round(width ?? naturalWidth * scale)),
        Math.max(1, Math.round(height ?? naturalHeight * scale)),
      )
      const context = canvas.getContext('2d')!
      context.imageSmoothingQuality = 'high'
      context.drawImage(picture, 0, 0, canvas.width, canvas.height)
      const blob = await canvas.convertToBlob({ type: `image/${type}`, quality })
      return new Uint8Array(await blob.arrayBuffer())
    },
  })
}
