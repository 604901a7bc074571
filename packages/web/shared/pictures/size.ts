interface Size {
  width?: unknown
  height?: unknown
}

interface SizeOptions extends Size {
  maxWidth?: unknown
  maxHeight?: unknown
  minWidth?: unknown
  minHeight?: unknown
  /** So many times as long as wide, or as wide as long, a picture is a strip. */
  maxScale?: unknown
  /** Off, a picture that fits is not held to the box later. */
  withMaxLimitWhenOriginal?: boolean
}

export type PictureStyle = Partial<Record<'width' | 'height' | 'maxWidth' | 'maxHeight', string>>

const numberOr = (value: unknown, otherwise = 0) => Number(value) || otherwise
const px = (value: number) => `${value}px`

/** As large as the box allows, in the same proportions. */
const fitInto = (width: number, height: number, maxWidth: number, maxHeight: number) =>
  width / height > maxWidth / maxHeight
    ? { width: maxWidth, height: (height * maxWidth) / width }
    : { width: (width * maxHeight) / height, height: maxHeight }

export const isTrue = (value: unknown): value is true => value === true

/** Whether a picture is a strip of which only a part can be shown. */
export function classifyPicture({ width: w, height: h, maxScale }: SizeOptions) {
  const [width, height, scale] = [numberOr(w), numberOr(h), numberOr(maxScale, 5)]
  const isLong = width && height && (height / width >= scale || width / height >= scale)
  return isLong ? 'LONG_PICTURE' : 'COMMON_PICTURE'
}

/** The place that a picture takes before it has loaded. */
export function computePictureSize(options: SizeOptions): PictureStyle {
  const [width, height] = [numberOr(options.width), numberOr(options.height)]
  const [maxWidth, maxHeight] = [numberOr(options.maxWidth, 270), numberOr(options.maxHeight, 220)]
  const [minWidth, minHeight] = [numberOr(options.minWidth, 40), numberOr(options.minHeight, 40)]
  const maxScale = numberOr(options.maxScale, 5)
  const isWide = width > height
  const size = (w: number, h: number) => ({ width: px(w), height: px(h) })

  if (!width || !height) return size(minWidth, minHeight)
  if (Math.max(width / height, height / width) > maxScale) {
    return isWide ? size(maxWidth, maxWidth / maxScale) : size(maxHeight / maxScale, maxHeight)
  }
  if (width > maxWidth || height > maxHeight) {
    const fitted = fitInto(width, height, maxWidth, maxHeight)
    return size(fitted.width, fitted.height)
  }
  if (width < minWidth || height < minHeight) {
    return isWide
      ? size((width * minHeight) / height, minHeight)
      : size(minWidth, (height * minWidth) / width)
  }
  const limits = { maxWidth: px(maxWidth), maxHeight: px(maxHeight) }
  return { ...size(width, height), ...(options.withMaxLimitWhenOriginal !== false && limits) }
}

export interface Limits {
  maxWidth: number
  maxHeight: number
  /** The short side of a strip. Without it strips are made smaller as a whole, too. */
  strip?: number
}

/** The size of a picture that has loaded: within the limits, and never larger than it is. */
export function loadedSize(width: number, height: number, { maxWidth, maxHeight, strip }: Limits) {
  if (strip && classifyPicture({ width, height }) === 'LONG_PICTURE') {
    return width > height ? { width: maxWidth, height: strip } : { width: strip, height: maxWidth }
  }
  const isLarger = width > maxWidth || height > maxHeight
  return isLarger ? fitInto(width, height, maxWidth, maxHeight) : { width, height }
}
