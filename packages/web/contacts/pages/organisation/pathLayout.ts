/** How wide a name may become in the path, and what stands between two of them. */
const widest = 150
const gap = 20

/**
 * How many of the last entries of a path stand beside its first one. The current level, which is the last, always does:
 * it is what the page shows.
 */
export function fittingTail(widths: readonly number[], room: number): number {
  const taken = widths.map(width => Math.min(width, widest) + gap)
  const [first = 0, ...rest] = taken
  let left = room - first
  if (rest.reduce((sum, width) => sum + width, 0) <= left) return rest.length
  let fitting = 0
  for (const width of rest.toReversed()) {
    left -= width
    if (left < 0) break
    fitting++
  }
  return Math.min(rest.length, Math.max(1, fitting))
}
