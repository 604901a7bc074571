/*
 * Draws a view's chart on a canvas in the given element and starts afresh when the device pixel
 * ratio changes. `remove` holds the clean-up of the latest drawing, so both the next `draw` and
 * the function given to the caller release the current chart.
 */
import { BarChart, LineChart, PieChart } from 'echarts/charts'
import { GraphicComponent, GridComponent, LegendComponent, TooltipComponent } from 'echarts/components'
import { init, use } from 'echarts/core'
import { LabelLayout } from 'echarts/features'
import { CanvasRenderer } from 'echarts/renderers'
import { own } from '#common/json'
import type { CardViewProps } from '../records'
import { type ChartLook, chartOptions } from './chartOptions'

use([BarChart, LineChart, PieChart, GridComponent, TooltipComponent, LegendComponent, GraphicComponent])
// The `labelLayout` settings in chartOptions have no effect unless LabelLayout is registered.
use([LabelLayout, CanvasRenderer])

function lookNow(): ChartLook {
  const style = getComputedStyle(document.body)
  const value = (name: string) => style.getPropertyValue(`--fs-${name}`).trim()
  return {
    text: value('text-1'),
    quietText: value('text-3'),
    line: value('line'),
    axis: value('line-strong'),
    pane: value('bg-pane'),
    font: value('font'),
  }
}

/** Draws the chart of a view, and anew for another zoom or screen. What it returns takes it away. */
export function drawChart(box: HTMLElement, { content, kind }: CardViewProps): () => void {
  const optionOf = own(chartOptions, content.type)
  if (!optionOf) return () => {}
  let remove = () => {}
  function draw() {
    remove()
    const chart = init(box, undefined, { devicePixelRatio })
    chart.setOption(optionOf!(content.data, kind, lookNow()))
    // The query matches the present ratio alone, so it fires once that is left. Each drawing
    // therefore needs a new one: after a move from 2 to 1, `1dppx` is watched.
    const density = matchMedia(`(resolution: ${devicePixelRatio}dppx)`)
    density.addEventListener('change', draw)
    remove = () => {
      density.removeEventListener('change', draw)
      chart.dispose()
    }
  }
  draw()
  return () => remove()
}
