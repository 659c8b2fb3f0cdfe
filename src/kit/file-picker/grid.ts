import { toNumber } from '@/lib/utils'

interface GridWishes {
  column: number | string
  /** The width of a cell, which determines the number of columns. */
  columnWidth: number | string
  ratio: string
  itemMargin: string | number
}

export interface Grid {
  columns: number
  /** Size of a cell without its margins, in px. */
  width: number
  height: number
}

const MARGIN = 5
const COLUMNS = 3
/** In px. In narrower cells, photos are hard to recognise, so there are fewer columns, but at least two. */
const LEAST_WIDTH = 96
const RATIO = [16, 10]
/** Space left free in each column. */
const GAP = 5

/** The horizontal and vertical margin of a cell, in px. */
export function marginsOf(itemMargin: string | number): [x: number, y: number] {
  const [x = MARGIN, y = x] = String(itemMargin)
    .split(/[,\s]+/)
    .filter(Boolean)
    .map((part) => toNumber(part) || 0)
  return [x, y]
}

export function gridOf(box: number, { column, columnWidth, ratio, itemMargin }: GridWishes): Grid {
  const [x, y] = marginsOf(itemMargin)
  const wanted = toNumber(columnWidth)
  const most = wanted > 0 ? Math.ceil(box / (wanted + 2 * x)) : toNumber(column) || COLUMNS
  const fitting = wanted > 0 ? most : Math.floor(box / (LEAST_WIDTH + GAP + 2 * x))
  const columns = Math.min(most, Math.max(fitting, 2))
  const given = ratio
    .split(':')
    .map((part) => toNumber(part))
    .filter((part) => part > 0)
  const [across, down] = given.length === 2 ? given : RATIO
  const cell = Math.floor(box / columns) - GAP
  return { columns, width: cell - 2 * x, height: (cell * down) / across - 2 * y }
}
