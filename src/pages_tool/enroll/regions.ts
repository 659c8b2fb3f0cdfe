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

/** GB/T 2260 codes without their trailing zeros. Being whole numbers, the keys are listed in rising order. */
const regionTable: Record<string, string> = Object.fromEntries([
  ...shortened(areaList.province_list, PROVINCE),
  ...shortened(areaList.city_list, CITY),
  ...shortened(areaList.county_list, COUNTY),
])

const entries = Object.entries(regionTable)

/** By the code of the region above; the provinces stand under the empty one. */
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

/** Listings come as lists, or with `asMap` as names by code. */
export const regionCodes = {
  provice: <AsMap extends boolean = false>(asMap?: AsMap) => listing(PROVINCE, '', asMap) as Listing<AsMap>,
  city: <AsMap extends boolean = false>(province: Code = '', asMap?: AsMap) =>
    listing(CITY, province || undefined, asMap) as Listing<AsMap>,
  county: <AsMap extends boolean = false>(city: Code = '', asMap?: AsMap) =>
    listing(COUNTY, city || undefined, asMap) as Listing<AsMap>,
  code: (name = ''): number => Number(entries.find(([, known]) => known === name)?.[0] ?? 0),
  name: (code: Code = ''): string => regionTable[Number(code)] ?? '',
}

/** An option's value is its position, so a wheel stays where it is while the one before it turns. */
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

/** The wheels' positions for a place; an unknown name gives the first. */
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
