import { pageRect, pageSize } from '#web/base'

/** So high a picker can become. */
const highest = 310
/** The window's bar, and some air at its lower edge. */
const [bar, edge] = [48, 8]

/**
 * Where a list opens beside a line of the text, in the box around both: above, unless it has no room there and more of it
 * below. `--room` is how high it may be.
 */
export function pickerPlace(box: Element, { top, height }: { top: number; height: number }) {
  const around = pageRect(box)
  const above = around.top + top - bar
  const below = pageSize().height - around.top - top - height - edge
  return above >= highest || above >= below
    ? { bottom: `${around.height - top + 4}px`, '--room': `${above - 4}px` }
    : { top: `${top + height + 4}px`, '--room': `${below - 4}px` }
}
