/*
 * Checks the limits and edge cases of the readers in chartData, and one label formatter that
 * chartOptions hands to ECharts. The inputs are plain objects shaped like card data and the
 * results are compared directly, so nothing is drawn.
 */
import { expect, test } from 'vitest'
import { chartOptions } from './chartOptions'
import { barsIn, hasChart, lowestIn, ranksIn, slicesIn } from './chartData'

const numbers = (count: number) => Array.from({ length: count }, (_, index) => index + 1)

test('the first list that is given decides whether there is a chart', () => {
  const bars = [{ values: [1] }]
  expect(hasChart({ barDataSet: bars })).toBe(true)
  // An empty list or a string counts as given and ends the search without a chart, while 0 counts
  // as absent and lets the bars be found.
  expect(hasChart({ pieDataSet: [], barDataSet: bars })).toBe(false)
  expect(hasChart({ pieDataSet: 'x', barDataSet: bars })).toBe(false)
  expect(hasChart({ pieDataSet: 0, barDataSet: bars })).toBe(true)
})

test('a chart has twelve categories and no endless series, and knows its lowest value below zero', () => {
  // Sixteen values: -99 lies past the twelfth and must not become the lowest, and '-8' must be
  // read as a number.
  const values = [5, -3, '-8', ...numbers(12), -99]
  const chart = barsIn({ labels: numbers(15), barDataSet: [{ values }] })
  expect(barsIn({ barDataSet: numbers(9000).map(value => ({ values: [value] })) }).series).toHaveLength(50)
  expect(chart.names).toHaveLength(12)
  expect(chart.series[0]!.values).toHaveLength(12)
  expect(lowestIn(chart)).toBe(-8)
})

test('what follows the twelfth slice is folded into one', () => {
  const data = numbers(14).map(value => ({ label: `第${value}`, value }))
  const slices = slicesIn({ pieDataSet: data })
  expect(slices).toHaveLength(12)
  expect(slices.at(-1)).toEqual({ name: '其他', value: 12 + 13 + 14 })
  // A negative value inside the fold is summed with the rest: 12 + 13 + 14 - 9 = 30. As a slice of
  // its own it is left out, hence two of three below.
  expect(slicesIn({ pieDataSet: [...data, { value: -9 }] }).at(-1)!.value).toBe(30)
  expect(slicesIn({ pieDataSet: [{ label: '负', value: -1 }, ...data.slice(0, 2)] })).toHaveLength(2)
})

test('equals share a place, and the widest bar is full', () => {
  const rows = [10, 30, 20, 20].map(data => ({ name: 'x', data }))
  const ranks = ranksIn({ rankBarDataSet: rows })
  // After two in second place the next is fourth, as the place counts all rows above.
  expect(ranks.map(({ rank }) => rank)).toEqual(['01', '02', '02', '04'])
  expect(ranks.map(({ value }) => value)).toEqual(['30', '20', '20', '10'])
  // With 20 as full width, 30 is capped at 100% and 10 gets half.
  expect(ranksIn({ rankBarDataSet: rows, maxValue: 20 }).map(({ width }) => width)).toEqual([
    '100%',
    '100%',
    '100%',
    '50%',
  ])
  // A largest value of zero must not end in a division that gives NaN.
  expect(ranksIn({ rankBarDataSet: [{ data: 0 }] })[0]!.width).toBe('0%')
  expect(ranksIn({ rankBarDataSet: numbers(25).map(data => ({ data })) })).toHaveLength(20)
})

test('a line chart names the value under the pointer, whatever its neighbours are called', () => {
  const data = { labels: ['周一', '周一'], lineDataSet: [{ values: [3, 8] }] }
  const look = { text: '', quietText: '', line: '', axis: '', pane: '', font: '' }
  const { xAxis } = chartOptions.chartLineView(data, 'robot', look) as {
    xAxis: { axisPointer: { label: { formatter: (pointed: object) => string } } }
  }
  const label = (seriesData: object[]) => xAxis.axisPointer.label.formatter({ value: '周一', seriesData })
  expect([label([{ dataIndex: 1 }]), label([])]).toEqual(['周一：8', '周一'])
})
