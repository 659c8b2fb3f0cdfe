/*
 * Draws a watermark layer over the app, and turns the current page into a JPEG that `files`
 * stores. The two functions share no state. Failures of `capture` reach the caller as objects with
 * an `errMsg`.
 */
import { clock } from './clock'
import { files } from './files'
import { pages } from './pages'

interface WaterMark {
  text?: string
  /** 0 to 1 */
  opacity?: number
}

const COLUMNS = 5
const ROWS = 6
const TEXT =
  'position:absolute;width:100%;color:#000;font-size:14px;transform:rotate(45deg);transform-origin:0 0'

/** Repeats a text over the whole screen as a watermark. It stays until the app is closed, and lets taps through. */
export function appWaterMark({ text, opacity }: WaterMark = {}): void {
  const layer = document.createElement('div')
  layer.id = 'water-mark'
  layer.setAttribute('aria-hidden', 'true')
  layer.style.cssText = 'position:fixed;z-index:9999;inset:0;overflow:hidden;pointer-events:none'
  // `||` rather than `??`: an opacity of 0 also becomes 0.1.
  layer.style.opacity = String(opacity || 0.1)
  for (let column = 0; column < COLUMNS; column++) {
    for (let row = 0; row < ROWS; row++) {
      const copy = layer.appendChild(document.createElement('span'))
      // Each column starts 50px lower than the one before, which staggers the rows: column 4, row
      // 5 is at top 200 + 750 and left 420.
      copy.style.cssText = `${TEXT};top:${50 * column + 150 * row}px;left:${100 * column + 20}px`
      copy.textContent = text || '这是水印'
    }
  }
  document.body.append(layer)
}

/** Saves a picture of the current page, and returns its path. */
export async function capture(): Promise<string> {
  const root: unknown = pages.current()?.$vm?.$el
  // Tests for `Node`, not `Element`, because a text or comment node has no `closest` of its own;
  // the search starts at its parent instead.
  const page = root instanceof Node && root.parentElement?.closest('section')
  if (!page) throw { errMsg: 'capture:fail no page is open' }
  try {
    const { domToBlob } = await import('modern-screenshot')
    const picture = await domToBlob(page, {
      type: 'image/jpeg',
      scale: devicePixelRatio,
      features: { restoreScrollPosition: true },
    })
    const { path } = await files.write(`_doc/a${clock.now()}.jpg`, picture)
    return path
  } catch (error) {
    // Errors that already carry an `errMsg` pass through unchanged, so they don't get a second
    // prefix.
    throw typeof error === 'object' && error && 'errMsg' in error
      ? error
      : { errMsg: `capture:fail ${error}` }
  }
}
