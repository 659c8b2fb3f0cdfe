interface Area {
  width: number
  height: number
}

/** The tiles are rotated, so they have to cover more than the screen's width. */
const OVERHANG = 1.2

/** The number of tiles that cover the screen; 0 while the text has no size. */
export function tileCount(screen: Area, text: Area, margin: number): number {
  if (!text.width || !text.height) return 0
  const tile = Math.trunc((text.height + 2 * margin) * (text.width + 2 * margin))
  return tile > 0 ? Math.trunc(Math.trunc(screen.height * OVERHANG * screen.width) / tile) : 0
}
