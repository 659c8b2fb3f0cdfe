/** Reads and writes `leaveAnnex`: "type|url|time|name" items joined by ",". Empty fields are included. */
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

/** Reads the files from the text. A list that was read before is returned as it is. */
export function readAnnex(annex: unknown): AttachItem[] {
  return storedItems(Array.isArray(annex) ? annex : split(annex).map(itemOf))
}

/** Writes the files as text. New ones get the current time. Separators are removed, as they would split an item. */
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
