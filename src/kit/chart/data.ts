import { toNumber, toText } from '@/lib/utils'

export type ChartType = 'ring' | 'pie' | 'arcbar' | 'circle' | 'column' | 'line'

/** A colour, or two for a gradient from top to bottom. */
export type ChartColor = string | [top: string, bottom: string]

/** A part of a ring or pie, or a value with its own colour. */
interface ChartItem {
  name?: string
  value: number | string | null
  color?: ChartColor
}

export interface ChartSeries {
  name?: string
  color?: ChartColor
  /** Draws this series as columns in a line chart, or as a line in a column chart. */
  type?: 'column' | 'line'
  /** Whether columns are stacked. */
  stack?: boolean
  /** The values. For an arc, the share that is filled, from 0 to 1. */
  data: number | string | (number | string | null | ChartItem)[]
}

export interface ChartData {
  /** The texts along the axis. */
  categories?: string[]
  series?: ChartSeries[]
}

export interface Entry {
  name: string
  color: ChartColor
}

export interface Part extends Entry {
  value: number
}

/** The parts of a ring or pie have many colours. Lines have a few strong ones. */
export const PART_COLORS = [
  '#1890FF',
  '#91CB74',
  '#FAC858',
  '#EE6666',
  '#73C0DE',
  '#3CA272',
  '#FC8452',
  '#9A60B4',
  '#ea7ccc',
]
const SERIES_COLORS = ['#3778ff', '#ff8d1a', '#43cf7c']

const colorAt = (colors: string[], index: number) => colors[index % colors.length]

const isItem = (entry: unknown): entry is ChartItem => typeof entry === 'object' && entry !== null

export function itemsOf({ data }: ChartSeries): ChartItem[] {
  return Array.isArray(data) ? data.map((entry) => (isItem(entry) ? entry : { value: entry })) : []
}

/** The parts of a ring or pie. */
export function partsOf({ series = [] }: ChartData, colors: string[] = []): Part[] {
  const palette = colors.length ? colors : PART_COLORS
  return (series[0] ? itemsOf(series[0]) : []).map(({ name = '', value, color }, index) => ({
    name,
    value: toNumber(value) || 0,
    color: color ?? colorAt(palette, index),
  }))
}

/** The named lines and columns. */
export function entriesOf({ series = [] }: ChartData, colors: string[] = []): Entry[] {
  const palette = colors.length ? colors : SERIES_COLORS
  return series.map(({ name = '', color }, index) => ({ name, color: color ?? colorAt(palette, index) }))
}

/** Charts with more values get no table for screen readers. */
const MOST_ROWS = 100

/** The values as a table, with a row of names and a row for each position on the axis. */
export function tableOf({ categories = [], series = [] }: ChartData): string[][] {
  if (categories.length > MOST_ROWS) return []
  const columns = series.map((one) => itemsOf(one).map(({ value }) => toText(value)))
  return [
    ['', ...series.map(({ name = '' }) => name)],
    ...categories.map((place, index) => [place, ...columns.map((column) => column[index] ?? '')]),
  ]
}

/** The share of an arc that is filled. */
export function shareOf({ series = [] }: ChartData): number {
  const share = toNumber(series[0]?.data)
  return Math.min(Math.max(share || 0, 0), 1)
}

export function colorCss(color: ChartColor): string {
  return typeof color === 'string' ? color : `linear-gradient(${color.join()})`
}

export interface Arc {
  /** The visible part of the drawing (`viewBox`). */
  box: string
  /** The path of the arc. */
  way: string
  width: number
  align: string
}

/** A half ring from the left over the top to the right, and a whole one from the top. */
export const ARCS: Partial<Record<ChartType, Arc>> = {
  arcbar: { box: '0 0 260 136', way: 'M10 130a120 120 0 0 1 240 0', width: 10, align: 'xMidYMax' },
  circle: { box: '0 0 160 160', way: 'M80 8a72 72 0 1 1 -0.01 0z', width: 12, align: 'xMidYMid' },
}
