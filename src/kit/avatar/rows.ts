const MOST = { default: 9, mini: 4 }

export function mostPictures(size: string): number {
  return size === 'mini' ? MOST.mini : MOST.default
}

/** The number of columns: a single picture fills the avatar, up to four form pairs, more have rows of three. */
export function columnsFor(count: number): number {
  if (count <= 1) return 1
  return count <= 4 ? 2 : 3
}

/** Splits the pictures into rows. If they don't fill all rows, the first one is shorter. */
export function rowsOf<T>(pictures: T[]): T[][] {
  const columns = columnsFor(pictures.length)
  const first = pictures.length % columns || columns
  const rows = [pictures.slice(0, first)]
  for (let at = first; at < pictures.length; at += columns) rows.push(pictures.slice(at, at + columns))
  return rows
}
