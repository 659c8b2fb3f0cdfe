import type { BarSeriesOption, LineSeriesOption, PieSeriesOption } from 'echarts/charts'
import type { GridComponentOption, TooltipComponentOption, DataZoomComponentOption } from 'echarts/components'
import type { ComposeOption, LinearGradientObject } from 'echarts/core'
import { textScale } from '../text-scale'
import { itemsOf, type ChartColor, type ChartData, type ChartSeries, type Entry, type Part } from './data'
import { tipOf, type TipLine } from './tip'

export type ChartOption = ComposeOption<
  | BarSeriesOption
  | DataZoomComponentOption
  | GridComponentOption
  | LineSeriesOption
  | PieSeriesOption
  | TooltipComponentOption
>

type Size = { width: number; height: number }

/** The look of axes, lines and columns. */
interface AxisLook {
  type: 'column' | 'line'
  min?: number
  max?: number
  /** The interval between marks on the value axis. */
  step?: number
  axisName: string
  /** Whether the smallest value is at the top, as for ranks. */
  inverted: boolean
  /** Whether the data keeps changing, so that nothing is animated. */
  live?: boolean
  /** The positions shown initially. The rest can be dragged into view. */
  zoom?: [from: number, to: number]
  /** Returns the tooltip's text for a position, in place of the values. */
  tooltip?: (index: number) => string
  /** Whether touching the chart also marks the height. */
  cross?: boolean
  /** Whether labels can be tapped. Then none is left out, as long as they fit. */
  tappable?: boolean
}

/** In px. With large letters, the ring is thinner, as the texts inside it need the room. */
const RING_WIDTH = 45 / textScale
/** In px. The space around a ring for its values, and for the part that grows when touched. */
const RIM = 30
/** In px. Additional space at the sides of a ring, for the values at the end of their lines. */
const VALUE_WIDTH = 18 * textScale
const VALUE_SIZE = 12 * textScale
const GROWTH = 10
const BAR_WIDTH = 5
const LEAST_HOLE = 0.3
const INK = '#5d6472'
const FAINT = '#9aa1ad'
const LINE = '#ebedf0'
const SMALL = 11
const TINY = 9
/** How many tappable labels fit at the usual slant, and how many if they are upright and tiny. */
const [SLANTED, UPRIGHT] = [14, 30]

function gradient(color: ChartColor): string | LinearGradientObject {
  if (typeof color === 'string') return color
  const colorStops = color.map((stop, offset) => ({ offset, color: stop }))
  return { type: 'linear', x: 0, y: 0, x2: 0, y2: 1, colorStops, global: false }
}

const pointer = { color: FAINT, type: 'dashed' } as const
const tooltip: TooltipComponentOption = {
  confine: true,
  transitionDuration: 0.1,
  borderWidth: 0,
  padding: [8, 12],
  extraCssText: 'border-radius: 8px; box-shadow: 0 4px 16px rgb(31 36 48 / 16%)',
}

export function wholeOption(parts: Part[], isRing: boolean, { width, height }: Size): ChartOption {
  const space = Math.min(width / 2 - (isRing ? VALUE_WIDTH : 0), height / 2)
  const radius = Math.max(space - RIM, 0)
  const hole = isRing ? Math.max(radius - RING_WIDTH, radius * LEAST_HOLE) : 0
  const isDivided = parts.filter(({ value }) => value).length > 1
  const told = (index: number) =>
    tipOf([{ ...parts[index], text: `${parts[index].name}：${parts[index].value}` }])
  return {
    tooltip: { ...tooltip, formatter: (at) => told([at].flat()[0].dataIndex) },
    series: {
      type: 'pie',
      radius: [hole, radius],
      data: parts.map(({ name, value, color }) => ({ name, value, itemStyle: { color: gradient(color) } })),
      itemStyle: { borderColor: '#fff', borderWidth: isDivided ? 1 : 0 },
      label: {
        show: isRing,
        formatter: '{c}',
        bleedMargin: 0,
        color: INK,
        fontSize: VALUE_SIZE,
        fontWeight: 600,
      },
      labelLine: { show: isRing, length: 8, length2: 6 },
      emphasis: { scaleSize: GROWTH, itemStyle: { opacity: 0.5 } },
      animationDuration: 500,
    },
  }
}

function drawn(series: ChartSeries, { name, color }: Entry, usual: AxisLook['type']) {
  const data = itemsOf(series).map((item) =>
    item.color ? { value: item.value, itemStyle: { color: gradient(item.color) } } : item.value,
  )
  const shared = { name, data, itemStyle: { color: gradient(color) } }
  if ((series.type ?? usual) === 'line') {
    return {
      ...shared,
      type: 'line' as const,
      smooth: 0.3,
      symbol: 'circle',
      symbolSize: 6,
      lineStyle: { width: 2.5 },
    }
  }
  const borderRadius = series.stack ? 0 : [BAR_WIDTH / 2, BAR_WIDTH / 2, 0, 0]
  return {
    ...shared,
    type: 'bar' as const,
    barMaxWidth: BAR_WIDTH,
    stack: series.stack ? 'all' : undefined,
    itemStyle: { ...shared.itemStyle, borderRadius },
  }
}

/** The lines of the tooltip: the position's text, then the value of each series. */
export function valuesAt(index: number, data: ChartData, entries: Entry[], hidden: number[]): TipLine[] {
  const lines = (data.series ?? []).map((series, place) => {
    const { name, color } = entries[place]
    const { value = 0, color: own = color } = itemsOf(series)[index] ?? {}
    return { text: `${name}：${value ?? '–'}`, color: own }
  })
  return [{ text: data.categories?.[index] ?? '' }, ...lines.filter((_, place) => !hidden.includes(place))]
}

export function axisOption(data: ChartData, entries: Entry[], look: AxisLook, hidden: number[]): ChartOption {
  const { type, min, max, step, axisName: name, inverted, zoom } = look
  const told = (index: number) =>
    look.tooltip ? [{ text: look.tooltip(index) }] : valuesAt(index, data, entries, hidden)
  const series = (data.series ?? []).map((one, index) => drawn(one, entries[index], type))
  const count = data.categories?.length ?? 0
  const isComplete = look.tappable && count <= UPRIGHT
  const isUpright = isComplete && count > SLANTED
  return {
    animation: !look.live,
    grid: {
      top: name ? 34 : 16,
      right: 14,
      bottom: 4,
      left: 8,
      outerBoundsMode: 'same',
      outerBoundsContain: 'axisLabel',
    },
    tooltip: {
      ...tooltip,
      trigger: 'axis',
      axisPointer: {
        type: look.cross ? 'cross' : 'line',
        lineStyle: pointer,
        crossStyle: pointer,
        label: { precision: 0, fontSize: SMALL, backgroundColor: INK },
      },
      formatter: (at) => tipOf(told([at].flat()[0].dataIndex)),
    },
    xAxis: {
      type: 'category',
      data: data.categories,
      triggerEvent: true,
      // The tooltip already shows the position's text.
      axisPointer: { label: { show: false } },
      axisTick: { show: false },
      axisLine: { lineStyle: { color: LINE } },
      axisLabel: {
        rotate: isUpright ? 90 : 45,
        color: INK,
        fontSize: isUpright ? TINY : SMALL,
        // If the page has left some texts empty, it has chosen which ones to show.
        interval: isComplete || data.categories?.includes('') ? 0 : 'auto',
      },
    },
    yAxis: {
      type: 'value',
      name,
      nameTextStyle: { color: FAINT, fontSize: SMALL, align: 'left' },
      inverse: inverted,
      min: min ?? (inverted ? 1 : undefined),
      max,
      interval: step,
      minInterval: 1,
      axisLabel: { color: FAINT, fontSize: SMALL },
      splitLine: { lineStyle: { color: LINE, type: 'dashed' } },
    },
    dataZoom: zoom
      ? [{ type: 'inside', startValue: zoom[0], endValue: zoom[1], zoomOnMouseWheel: false }]
      : [],
    series: series.filter((_, index) => !hidden.includes(index)),
  }
}
