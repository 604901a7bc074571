/** The largest square in the middle of a picture. */
export function middleSquare({ width, height }: { width: number; height: number }) {
  const side = Math.min(width, height)
  return { side, left: (width - side) / 2, top: (height - side) / 2 }
}

/** The middle of a picture as JPEG. Rejects when it is larger than the browser can draw. */
export async function squareJpeg(picture: ImageBitmap): Promise<Blob> {
  const { side, left, top } = middleSquare(picture)
  const canvas = new OffscreenCanvas(side, side)
  const context = canvas.getContext('2d')!
  // a JPEG knows no transparency: without a ground it would be black
  context.fillStyle = '#fff'
  context.fillRect(0, 0, side, side)
  context.drawImage(picture, left, top, side, side, 0, 0, side, side)
  return canvas.convertToBlob({ type: 'image/jpeg' })
}
