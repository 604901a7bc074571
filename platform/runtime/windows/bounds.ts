/*
 * Compares, widens and limits rectangles by plain arithmetic, without changing what it is given.
 */
import type { Bounds, Size } from '#runtime/types'

export const isSamePlace = (one: Bounds, other: Bounds) => one.x === other.x && one.y === other.y
export const isSameSize = (one: Size, other: Size) => one.width === other.width && one.height === other.height

/** Wider by an edge on every side. */
export const inflate = ({ x, y, width, height }: Bounds, edge: number): Bounds => ({
  x: x - edge,
  y: y - edge,
  width: width + 2 * edge,
  height: height + 2 * edge,
})

/**
 * The minimum wins over a smaller maximum: a width of 90 between 100 and 80 becomes 80, then 100.
 * Without a minimum no side falls below 1.
 */
export const clampSize = (
  { width, height }: Size,
  { minSize, maxSize }: { minSize?: Size; maxSize?: Size },
): Size => ({
  width: Math.max(minSize?.width ?? 1, Math.min(width, maxSize?.width ?? Infinity)),
  height: Math.max(minSize?.height ?? 1, Math.min(height, maxSize?.height ?? Infinity)),
})
