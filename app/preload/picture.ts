export interface PictureSize {
  scale?: number
  /** Most pixels of the long side. */
  limit?: number
}

/** The size to draw: scaled, and then no longer than the limit. */
export function drawnSize(width: number, height: number, { scale = 1, limit = Infinity }: PictureSize) {
  const factor = Math.min(scale, limit / Math.max(width, height, 1))
  return { width: Math.max(1, Math.round(width * factor)), height: Math.max(1, Math.round(height * factor)) }
}

/** Loads a picture, from another host too, and draws it anew. */
export async function redraw(src: string, size: PictureSize): Promise<string> {
  const picture = new Image()
  picture.crossOrigin = 'anonymous'
  picture.src = src
  await picture.decode()
  const canvas = document.createElement('canvas')
  Object.assign(canvas, drawnSize(picture.naturalWidth, picture.naturalHeight, size))
  canvas.getContext('2d')?.drawImage(picture, 0, 0, canvas.width, canvas.height)
  return canvas.toDataURL('image/png')
}

export function bytesOf(dataAddress: string): Uint8Array {
  const [head = '', content = ''] = dataAddress.split(/,(.*)/s)
  const text = head.endsWith(';base64') ? atob(content) : decodeURIComponent(content)
  // `from` with a function takes seconds for a photograph
  const bytes = new Uint8Array(text.length)
  for (let at = 0; at < text.length; at++) bytes[at] = text.charCodeAt(at)
  return bytes
}
