/*
 * Turns the data of a card's chart view into the option object that ECharts draws. Every builder
 * takes the same three parameters, so a caller can pick one from `chartOptions` by view type and
 * call it without knowing which it got. The data goes through a reader of chartData first, and
 * colours and font come from the look. Both bar charts share `bars` and differ in how labels are
 * placed and in which axis holds the names; the line chart shares `axes` with them. The pie has no
 * axes and works out its own vertical room.
 */
import type { EChartsCoreOption } from 'echarts/core'
import { type Fields, textOf } from '#common/json'
import { CHART_COLORS } from '../cardColours'
import type { CardKind } from '../records'
import {
  type Categories,
  type Slice,
  barsIn,
  horizontalBarsIn,
  linesIn,
  lowestIn,
  pieSize,
  slicesIn,
} from './chartData'

/** A chart takes no variables, so it gets the values that they have now. */
export interface ChartLook {
  text: string
  quietText: string
  line: string
  axis: string
  pane: string
  font: string
}

interface Box {
  x: number
  y: number
  width: number
  height: number
}
/**
 * The part of ECharts' `labelLayout` argument that is used here: the bar and its label as boxes in
 * pixels, with y growing downwards.
 */
interface LabelPlace {
  rect: Box
  labelRect: Box
  dataIndex?: number
  seriesIndex: number
}

interface PointedCategory {
  value: string
  seriesData: { dataIndex: number }[]
}

const labelWidth = 72
/** A label that would end beyond stands inside its bar. */
const rightmost = 247

/**
 * Spread last into label styles, so a width that should win has to follow it, as in the legend of
 * the pie.
 */
const cut = { width: labelWidth, overflow: 'truncate' } as const
const colors = [...CHART_COLORS]
const still = { animation: false }

/**
 * Returns the two axes by role and not as x and y; the caller decides which lies where. `interval:
 * 0` asks for every name, and `hideOverlap` then drops those that would collide. The kind changes
 * only the size of the names: 10 for robots, otherwise 12.
 */
function axes(kind: CardKind, { quietText, line, axis, font }: ChartLook, names: string[], rotate = 0) {
  const fontSize = kind === 'robot' ? 10 : 12
  const label = { color: quietText, fontFamily: font, fontSize }
  return {
    category: {
      type: 'category',
      data: names,
      axisLine: { lineStyle: { color: axis } },
      axisTick: { alignWithLabel: true, interval: 0, lineStyle: { color: axis } },
      axisLabel: { ...label, ...cut, interval: 0, rotate, hideOverlap: true },
    },
    value: {
      type: 'value',
      axisLabel: { ...label, fontSize: 10, hideOverlap: true },
      splitLine: { lineStyle: { color: line } },
    },
  } as const
}

/**
 * Keeps the axis labels inside the grid's own margins; with `left: 0` they would otherwise run out
 * of the canvas.
 */
const wholeLabels = { outerBoundsMode: 'same', outerBoundsContain: 'axisLabel' } as const

/**
 * The lowest value must be tested first, as it is negative too and would match the next case. Its
 * label goes to the left of the bar and takes no room below it. For a bar at x 40, y 100, 14 wide
 * and 30 high, a positive value is centred at 47 above 100, a negative one hangs from 132, and the
 * lowest ends at 40, level with 130.
 */
function verticalLabel(value: number, lowest: number | undefined, { rect }: LabelPlace) {
  const bottom = rect.y + rect.height
  if (value === lowest) return { x: rect.x, y: bottom, align: 'right', verticalAlign: 'bottom' }
  const x = rect.x + rect.width / 2
  if (value < 0) return { x, y: bottom + 2, align: 'center', verticalAlign: 'top' }
  return { x, y: rect.y, align: 'center', verticalAlign: 'bottom' }
}

/**
 * A positive label starts at the bar's right end. If it would pass `rightmost` it ends there
 * instead and moves up by its own height: a bar ending at 210 with a label 40 wide would reach
 * 250, beyond 247. A negative label ends at the bar's left end, except the lowest, which starts
 * there and is raised, so it needs no room further left.
 */
function horizontalLabel(value: number, lowest: number | undefined, { rect, labelRect }: LabelPlace) {
  const right = rect.x + rect.width
  const isTooLong = right + labelRect.width > rightmost
  const isRaised = isTooLong || value === lowest
  const y = rect.y + rect.height / 2 - (isRaised ? labelRect.height : 0)
  const align = value >= 0 ? (isTooLong ? 'right' : 'left') : value === lowest ? 'left' : 'right'
  return { x: value >= 0 ? right : rect.x, y, align, verticalAlign: 'middle' }
}

/**
 * The lowest value is taken over all series together, so a series whose own minimum is higher gets
 * no special label.
 */
function bars(chart: Categories, look: ChartLook, place: typeof verticalLabel): EChartsCoreOption {
  const lowest = lowestIn(chart)
  return {
    ...still,
    color: colors,
    tooltip: { trigger: 'axis', axisPointer: { type: 'shadow' }, confine: true },
    grid: { left: 0, right: 10, bottom: 20, top: 20, ...wholeLabels },
    series: chart.series.map(({ values }) => ({
      type: 'bar',
      data: values,
      barMaxWidth: 14,
      label: { show: true, distance: 0, color: look.text, fontSize: 12, fontFamily: look.font, ...cut },
      // `values` belongs to this series, so the index alone finds the number. A missing index
      // falls back to the first value, and a missing value counts as 0.
      labelLayout: (params: LabelPlace) => place(values[params.dataIndex ?? 0] ?? 0, lowest, params),
    })),
  }
}

function verticalBars(data: Fields, kind: CardKind, look: ChartLook): EChartsCoreOption {
  const chart = barsIn(data)
  const { category, value } = axes(kind, look, chart.names, 45)
  return { ...bars(chart, look, verticalLabel), xAxis: category, yAxis: value }
}

/**
 * Giving the categories to `yAxis` is what lays the bars on their side. ECharts puts the first
 * name at the bottom.
 */
function horizontalBars(data: Fields, kind: CardKind, look: ChartLook): EChartsCoreOption {
  const chart = horizontalBarsIn(data)
  const { category, value } = axes(kind, look, chart.names)
  // side by side, figures in the millions need the room
  return { ...bars(chart, look, horizontalLabel), xAxis: { ...value, splitNumber: 3 }, yAxis: category }
}

/**
 * The value axis spans only the lowest to the highest value, so small changes stay visible.
 * `onZero: false` keeps the category line at the edge when values fall below zero. The tooltip
 * shows no box, only the cross, so the value is read from the pointer's label.
 */
function lines(data: Fields, kind: CardKind, look: ChartLook): EChartsCoreOption {
  const { names, series } = linesIn(data)
  const { category, value } = axes(kind, look, names, 45)
  // Finds the value by index, since two categories may share a name. Only the first series is
  // quoted; with no point under the pointer the name stands alone.
  const pointed = ({ value: name, seriesData: [at] }: PointedCategory) => {
    const first = at && series[0]?.values[at.dataIndex]
    return first === undefined ? name : `${name}：${first}`
  }
  return {
    ...still,
    color: colors,
    tooltip: { trigger: 'axis', showContent: false, axisPointer: { type: 'cross' } },
    legend: { bottom: 0, left: 'center', textStyle: { color: look.quietText, fontFamily: look.font } },
    grid: { left: 0, right: 10, bottom: 30, top: 25, ...wholeLabels },
    xAxis: {
      ...category,
      axisLine: { ...category.axisLine, onZero: false },
      axisPointer: { label: { formatter: pointed } },
    },
    yAxis: { ...value, min: 'dataMin', max: 'dataMax' },
    series: series.map(({ name, values }) => ({
      type: 'line',
      name,
      data: values,
      smooth: true,
      symbol: 'emptyCircle',
      symbolSize: 9,
      emphasis: { focus: 'series' },
      label: { show: true, position: 'top', color: look.text, fontSize: 12, fontFamily: look.font, ...cut },
    })),
  }
}

/** The legend grows with the slices, and the ring gives way to it. */
const riseOf = (slices: Slice[]) => (slices.length > 4 ? 25 : 10)

/** Of a name in a legend with two columns. */
const halfWidth = 100

/**
 * Five characters still fit on one line; a sixth cuts the name and moves the value to the next
 * line.
 */
const sliceLabel = ({ name, value }: { name: string; value: number }) =>
  name.length > 5 ? `${name.slice(0, 5)}...:\t\n${value}` : `${name}: ${value}`

function pie(data: Fields, _kind: CardKind, look: ChartLook): EChartsCoreOption {
  const slices = slicesIn(data)
  // Empty parts are dropped, so a single one gets no blank line beside it. With neither, `text` is
  // empty and no graphic is made.
  const text = [data.centerCount, data.centerText].map(textOf).filter(Boolean).join('\n')
  const { height, legend } = pieSize(slices)
  // With a legend height, the ring's box ends above the legend. Without one, the box starts above
  // the canvas, which lifts its centre: at height 200 with five slices, top is -50 and the centre
  // 75. The text in the ring uses the same two numbers, (200 - 0 - 50) / 2 = 75, so both must
  // change together.
  const [top, bottom] = legend ? [0, legend] : [(-height * riseOf(slices)) / 100, 0]
  return {
    ...still,
    color: colors,
    tooltip: { trigger: 'item', confine: true },
    legend: {
      left: 0,
      bottom: 0,
      icon: 'circle',
      itemWidth: 8,
      itemHeight: 8,
      itemGap: 12,
      itemStyle: { borderType: 'dotted' },
      // a name that is cut
      tooltip: { show: true },
      textStyle: {
        color: look.quietText,
        fontFamily: look.font,
        fontSize: 12,
        ...cut,
        ...(legend && { width: halfWidth }),
      },
    },
    series: [
      {
        type: 'pie',
        radius: [27, 48],
        top,
        bottom,
        data: slices,
        percentPrecision: 2,
        label: {
          color: look.text,
          fontFamily: look.font,
          overflow: 'none',
          formatter: legend ? '{c}' : sliceLabel,
        },
        labelLine: { length: 5, length2: 5, smooth: true },
        labelLayout: { moveOverlap: 'shiftY' },
      },
    ],
    graphic: text && {
      type: 'text',
      left: 'center',
      // in the ring, wherever it stands
      y: (height - bottom + top) / 2,
      style: { text, textAlign: 'center', textVerticalAlign: 'middle', fill: look.text, fontSize: 12 },
    },
  }
}

/** By the type of the view. */
export const chartOptions = {
  chartBarView: verticalBars,
  chartHorizontalBarView: horizontalBars,
  chartLineView: lines,
  chartPieView: pie,
}
