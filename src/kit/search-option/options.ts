import { check, empty, toNumber, toText, type Row } from '@/lib/utils'

/** A button of a filter bar. Pages can add their own fields, such as the filter's `flag`. */
export interface SearchOption extends Row {
  id?: string | number
  text?: string
  /** The inactive and the active icon, as a list or joined by ",". */
  icon?: string | string[]
  /** The icon font. The icons are then complete class names. */
  prefix?: string
  color?: string
  activeColor?: string
  active?: number
  hide?: boolean | number
  disable?: boolean | number
}

const ID = 'qor-search-option-'

export function toOptions(localdata: SearchOption[]): SearchOption[] {
  return localdata.map((option, position) => ({
    icon: ['up', 'down'],
    prefix: '',
    active: 0,
    hide: 0,
    disable: 0,
    ...option,
    id: ID + position,
  }))
}

/** The position of an entry, given by its id, which may also be its position. Without an id, it is the first one. */
export function positionOf(options: SearchOption[], { id }: SearchOption): number {
  const position = empty(id) ? 0 : toNumber(id)
  const wanted = Number.isNaN(position) ? toText(id) : ID + position
  return options.findIndex((option) => option.id === wanted)
}

export function iconOf({ icon, active }: SearchOption): string {
  const types = check(icon, 'array') ? icon : toText(icon).split(',')
  const [inactive = '', whenActive = inactive] = types.map((type) => toText(type).trim())
  return active ? whenActive : inactive
}
