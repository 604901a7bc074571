export const bannerSize = { width: 808, height: 144 }
const tolerance = 5
/** Not 1 MB: the text says 1000 KB. */
const largest = 1_024_000
const types = ['image/jpeg', 'image/png', 'image/jpg']

/** Why a file cannot be a banner, before it is opened. */
export function refusalOf({ type, size }: { type: string; size: number }): string | undefined {
  if (!types.includes(type)) return '格式仅支持png和jpg'
  return size > largest ? '图片大小不超过1000k' : undefined
}

export const hasBannerSize = ({ width, height }: { width: number; height: number }) =>
  Math.abs(width - bannerSize.width) <= tolerance && Math.abs(height - bannerSize.height) <= tolerance

/** The picture as a JPEG of its own size; nothing when its size is another one. It rejects for what is no picture. */
export async function redrawn(file: File): Promise<File | undefined> {
  const picture = await createImageBitmap(file)
  try {
    if (!hasBannerSize(picture)) return undefined
    const canvas = new OffscreenCanvas(picture.width, picture.height)
    const context = canvas.getContext('2d')!
    // what was transparent would be black
    context.fillStyle = '#fff'
    context.fillRect(0, 0, picture.width, picture.height)
    context.drawImage(picture, 0, 0)
    return new File([await canvas.convertToBlob({ type: 'image/jpeg' })], file.name, { type: file.type })
  } finally {
    picture.close()
  }
}
