const [maxWidth, maxHeight] = [246, 185]

interface Size {
  width: string
  height: string
}

/** Of a video whose cover is not there. */
export const emptyCover: Size = { width: '150px', height: '200px' }

/** As large as the cover is, and no larger than a message may be. */
export function coverSize(width: number, height: number): Size {
  const ratio = width / height
  const isWide = ratio * maxHeight > maxWidth
  const shownWidth = isWide ? Math.min(width, maxWidth) : Math.min(height, maxHeight) * ratio
  return { width: `${Math.round(shownWidth)}px`, height: `${Math.round(shownWidth / ratio)}px` }
}
