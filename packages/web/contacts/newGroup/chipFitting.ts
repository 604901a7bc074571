import { getFontWidth } from '#common/scrolling'

const rowWidth = 295
const longestName = 240
/** All of a chip but its name, with the gap to the next one. */
const besideName = 37

/** How many chips stand in the row, by the widths of their names. */
export function countFitting(names: readonly number[]): number {
  let sum = 0
  const firstTooMany = names.findIndex(width => {
    sum += Math.min(width, longestName) + besideName
    return Math.trunc(sum) > rowWidth
  })
  return firstTooMany < 0 ? names.length : firstTooMany
}

/** More never fit, however short the names are. */
const most = Math.ceil(rowWidth / besideName)

export const countFittingNames = (names: readonly string[]): number =>
  countFitting(names.slice(0, most).map(name => getFontWidth(name, 'normal 12px')))
