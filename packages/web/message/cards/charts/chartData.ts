import { type Fields, numberIn, recordsOf, textOf } from '#common/json'
import { lang } from '#common/language'

/** What the charts of cards show: never more than one can read. */

const most = 12
const mostRanks = 20
/** Each is drawn, but thousands would stop the page. */
const mostSeries = 50

const lists = [
  'pieDataSet',
  'indicatorData',
  'barDataSet',
  'lineDataSet',
  'horizontalBarDataSet',
  'rankBarDataSet',
]

/** The first list that is given decides, whatever the chart is. */
export function hasChart(data: Fields): boolean {
  const first = lists.map(name => data[name]).find(Boolean)
  return Array.isArray(first) && first.length > 0
}

const listIn = (value: unknown) => (Array.isArray(value) ? (value as unknown[]).slice(0, most) : [])
const numbersIn = (value: unknown) => listIn(value).map(one => numberIn(one) ?? 0)

export interface Series {
  name: string
  values: number[]
}
export interface Categories {
  names: string[]
  series: Series[]
}

const seriesIn = (value: unknown): Series[] =>
  recordsOf(value)
    .slice(0, mostSeries)
    .map(({ label, values }) => ({ name: textOf(label), values: numbersIn(values) }))

export const barsIn = ({ labels, barDataSet }: Fields): Categories => ({
  names: listIn(labels).map(textOf),
  series: seriesIn(barDataSet),
})

export const linesIn = ({ labels, lineDataSet }: Fields): Categories => ({
  names: listIn(labels).map(textOf),
  series: seriesIn(lineDataSet),
})

export function horizontalBarsIn({ horizontalBarDataSet }: Fields): Categories {
  const bars = recordsOf(horizontalBarDataSet).slice(0, most)
  const values = bars.map(({ x }) => numberIn(x) ?? 0)
  return { names: bars.map(({ label }) => textOf(label)), series: [{ name: '', values }] }
}

/** Its label stands elsewhere than the others'. */
export const lowestIn = ({ series }: Categories): number | undefined => {
  const negative = series.flatMap(({ values }) => values.filter(value => value < 0))
  return negative.length ? Math.min(...negative) : undefined
}

export interface Slice {
  name: string
  value: number
}

/** What follows the twelfth is folded into one. */
export function slicesIn({ pieDataSet }: Fields): Slice[] {
  const all = recordsOf(pieDataSet).map(({ label, value }) => ({
    name: textOf(label),
    value: numberIn(value) ?? 0,
  }))
  const positive = (slices: Slice[]) => slices.filter(({ value }) => value >= 0)
  if (all.length <= most) return positive(all)
  const [twelfth, ...later] = all.slice(most - 1).map(({ value }) => value)
  const rest = later.reduce((sum, value) => sum + value, Math.max(twelfth!, 0))
  return [...positive(all.slice(0, most - 1)), { name: lang('其他'), value: Math.max(rest, 0) }]
}

/** Beside a ring there is no room for the names of so many slices: they stand below it, two in a row. */
const crowd = 8
const ringHeight = 130
const rowHeight = 24

/** How high a pie is, and how much of that its legend takes. Nothing is said of a legend that leaves the ring its place. */
export function pieSize(slices: readonly Slice[]): { height: number; legend?: number } {
  if (slices.length <= crowd) return { height: 210 }
  const legend = Math.ceil(slices.length / 2) * rowHeight
  return { height: ringHeight + legend, legend }
}

export interface Rank {
  name: string
  /** As the card has it. */
  value: string
  width: string
  rank: string
}

/** The highest first. Equals share a place, and the next one is counted as if they had not. */
export function ranksIn({ rankBarDataSet, maxValue }: Fields): Rank[] {
  const rows = recordsOf(rankBarDataSet).map(({ name, data }) => ({
    name: textOf(name),
    value: textOf(data),
    data: numberIn(data) ?? 0,
  }))
  const full = numberIn(maxValue) || Math.max(0, ...rows.map(({ data }) => data))
  const kept = rows.toSorted((one, other) => other.data - one.data).slice(0, mostRanks)
  return kept.map(({ name, value, data }) => {
    const place = kept.findIndex(other => other.data === data) + 1
    const share = full > 0 ? Math.min(Math.max(data, 0), full) / full : 0
    return { name, value, width: `${100 * share}%`, rank: String(place).padStart(2, '0') }
  })
}
