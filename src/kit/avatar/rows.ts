const MOST = { default: 9, mini: 4 }

export function mostPictures(size: string): number {
  return size === 'mini' ? MOST.mini : MOST.default
}

/** One picture fills the avatar, up to four stand in pairs, more in threes. */
export function columnsFor(count: number): number {
  if (count <= 1) return 1
  return count <= 4 ? 2 : 3
}

/** The pictures row by row; what doesn't fill a row stands in the first one. */
export function rowsOf<T>(pictures: T[]): T[][] {
  const columns = columnsFor(pictures.length)
  const first = pictures.length % columns || columns
  const rows = [pictures.slice(0, first)]
  for (let at = first; at < pictures.length; at += columns) rows.push(pictures.slice(at, at + columns))
  return rows
}
