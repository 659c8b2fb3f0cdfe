/** A `leaveAnnex`: "type|url|time|name" items joined by ",". Empty fields keep their place. */
import { timeText } from '@/common/times'
import type { AttachItem } from '@/kit/attach/item'
import { storedItems } from '@/kit/attach/text'
import { split } from '@/lib/text'
import { getServerUnixTime } from '@/lib/time'
import { toText } from '@/lib/utils'

function itemOf(text: string): AttachItem {
  const [type, url, time = '', name] = text.split('|')
  return { type, url, time, timestr: timeText(time), ...(name && { name }) }
}

/** Takes the text, or the items that were read from it before. */
export function readAnnex(annex: unknown): AttachItem[] {
  return storedItems(Array.isArray(annex) ? annex : split(annex).map(itemOf))
}

/** A newly picked file gets the present time. Separators inside a value would break its item apart. */
export function writeAnnex(items: AttachItem[]): string {
  const fieldsOf = ({ type, url, time = getServerUnixTime(), name }: AttachItem) => [
    type,
    toText(url).replace(/[,|]/g, encodeURIComponent),
    time,
    toText(name).replaceAll(',', '，').replaceAll('|', '｜'),
  ]
  return storedItems(items)
    .map((item) => fieldsOf(item).join('|'))
    .join()
}

/** A new file is written with another time at each attempt to send it. */
export function isSameAnnex(annex: unknown, other: unknown): boolean {
  const filesOf = (value: unknown) => readAnnex(value).map(({ url, name }) => [url, name])
  return JSON.stringify(filesOf(annex)) === JSON.stringify(filesOf(other))
}
