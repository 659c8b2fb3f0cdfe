import { areaList } from '@vant/area-data'
import type { PickerOption } from '@/kit/picker/options'
import type { Place } from './record'

type Region = { i: number; v: string }
type Code = number | string

const PROVINCE = 2
const CITY = 4
const COUNTY = 6

const shortened = (names: Record<string, string>, digits: number) =>
  Object.entries(names).map(([code, name]): [string, string] => [code.slice(0, digits), name])

/**
 * The official codes of regions (GB/T 2260), without zeros at the end. As the keys are numbers, they are in ascending
 * order.
 */
const regionTable: Record<string, string> = Object.fromEntries([
  ...shortened(areaList.province_list, PROVINCE),
  ...shortened(areaList.city_list, CITY),
  ...shortened(areaList.county_list, COUNTY),
])

const entries = Object.entries(regionTable)

/** Regions by the code of the region above. Provinces are under ''. */
const regionsBelow = new Map<string, Region[]>()
for (const [code, name] of entries) {
  const above = code.slice(0, -2)
  regionsBelow.set(above, [...(regionsBelow.get(above) ?? []), { i: Number(code), v: name }])
}

type Listing<AsMap> = AsMap extends true ? Record<number, string> : Region[]

function listing(
  digits: number,
  prefix: Code | undefined,
  asMap?: boolean,
): Region[] | Record<number, string> {
  const regions = [...regionsBelow]
    .filter(
      ([above]) => prefix !== undefined && above.length === digits - 2 && above.startsWith(String(prefix)),
    )
    .flatMap(([, below]) => below)
  return asMap ? Object.fromEntries(regions.map(({ i, v }) => [i, v])) : regions
}

/** The regions as lists or, with `asMap`, as names by code. */
export const regionCodes = {
  provice: <AsMap extends boolean = false>(asMap?: AsMap) => listing(PROVINCE, '', asMap) as Listing<AsMap>,
  city: <AsMap extends boolean = false>(province: Code = '', asMap?: AsMap) =>
    listing(CITY, province || undefined, asMap) as Listing<AsMap>,
  county: <AsMap extends boolean = false>(city: Code = '', asMap?: AsMap) =>
    listing(COUNTY, city || undefined, asMap) as Listing<AsMap>,
  code: (name = ''): number => Number(entries.find(([, known]) => known === name)?.[0] ?? 0),
  name: (code: Code = ''): string => regionTable[Number(code)] ?? '',
}

/** The options of a wheel. Their values are positions, so that a wheel doesn't move when the previous one is turned. */
function wheel(regions: Region[], next?: (code: number) => PickerOption[]): PickerOption[] {
  return regions.map(({ i, v }, value) => {
    const children = next?.(i)
    return { value, text: v, ...(children?.length && { children }) }
  })
}

export const regionWheels = (): PickerOption[] =>
  wheel(regionCodes.provice(), (province) =>
    wheel(regionCodes.city(province), (city) => wheel(regionCodes.county(city))),
  )

/** The wheels' positions for a place. Unknown names give the first option. */
export function getArea(provinces: PickerOption[], { province, city, district }: Place): number[] {
  let options = provinces
  return [province, city, district].map((name) => {
    const position = Math.max(
      options.findIndex(({ text }) => text === name),
      0,
    )
    options = options[position]?.children ?? []
    return position
  })
}

export function placeOf(chosen: PickerOption[]): Place {
  const [province = '', city = '', district = ''] = chosen.map(({ text }) => text)
  return { province, city, district }
}
