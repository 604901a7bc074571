interface Box {
  left: number
  top: number
  width: number
  height: number
}

/** The smallest box around all that is drawn; nothing for an empty picture. */
export function drawnBox({
  data,
  width,
  height,
}: Pick<ImageData, 'data' | 'width' | 'height'>): Box | undefined {
  let [left, top, right, bottom] = [width, height, -1, -1]
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      if (!data[(y * width + x) * 4 + 3]) continue
      left = Math.min(left, x)
      right = Math.max(right, x)
      top = Math.min(top, y)
      bottom = y
    }
  }
  if (right < 0) return
  return { left, top, width: right - left + 1, height: bottom - top + 1 }
}

/** The drawing as a picture of its own, transparent around the strokes. */
export function cropDrawing(canvas: HTMLCanvasElement): string | undefined {
  const pixels = canvas.getContext('2d')?.getImageData(0, 0, canvas.width, canvas.height)
  const box = pixels && drawnBox(pixels)
  if (!box) return
  const { left, top, width, height } = box
  const cropped = Object.assign(document.createElement('canvas'), { width, height })
  cropped.getContext('2d')!.drawImage(canvas, left, top, width, height, 0, 0, width, height)
  return cropped.toDataURL('image/png')
}
