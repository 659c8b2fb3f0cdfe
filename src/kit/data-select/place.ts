import type { SystemFacts } from '@/runtime/device'
import { empty, toNumber } from '@/lib/utils'

type Window = Pick<SystemFacts, 'windowWidth' | 'windowHeight' | 'statusBarHeight' | 'safeArea'>

/** The position of the open list in the window. */
export interface Place {
  left?: string
  right?: string
  width: string
  top?: string
  bottom?: string
  maxHeight?: string
}

/** In px. Narrower boxes don't open. */
const LEAST_WIDTH = 50
const LEAST_HEIGHT = 60
/** In px. A pill's list may be wider than the pill, up to this width. */
const PILL_LIST_WIDTH = 160
const GAP = 5
const MARGIN = 20

/**
 * Calculates the list's position; undefined if the box is hidden or too narrow. The keyboard covers the lowest
 * `covered` px.
 */
export function placeList(
  box: Pick<DOMRect, 'left' | 'top' | 'bottom' | 'width'> | undefined,
  { windowWidth, windowHeight, statusBarHeight, safeArea }: Window,
  maxh: string | number,
  side = '',
  covered = 0,
): Place | undefined {
  if (!box || !(box.width > LEAST_WIDTH)) return undefined
  const visibleHeight = windowHeight - covered
  const opensUp = side ? side === 'top' : box.top > visibleHeight / 2
  const top = Math.min(box.top, visibleHeight)
  const room = opensUp
    ? top - statusBarHeight - safeArea.top - MARGIN
    : visibleHeight - box.bottom - (safeArea.bottom - safeArea.height) - MARGIN
  const fits = box.left + Math.max(box.width, PILL_LIST_WIDTH) + GAP <= windowWidth
  return {
    // Near the right edge, a wide list extends to the left.
    ...(fits
      ? { left: `${Math.max(box.left, GAP)}px` }
      : { right: `${Math.max(windowWidth - box.left - box.width, GAP)}px` }),
    width: `${box.width}px`,
    ...(opensUp ? { bottom: `${windowHeight - top + GAP}px` } : { top: `${box.bottom + GAP}px` }),
    maxHeight: heightLimit(maxh, room),
  }
}

function heightLimit(maxh: string | number, room: number): string | undefined {
  if (empty(maxh) || maxh === 'auto') return undefined
  const limit = toNumber(maxh)
  return isNaN(limit) ? String(maxh) : `${Math.max(LEAST_HEIGHT, Math.min(limit, room))}px`
}
