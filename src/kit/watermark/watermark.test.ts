/*
 * Checks the number of tiles and the text in them. A fake `ResizeObserver` hands its report
 * function to the test, which so decides when the component measures its text.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { show } from '../testing'
import QorWatermark from './qor-watermark.vue'
import { tileCount } from './tiles'

afterEach(() => void vi.unstubAllGlobals())

it('covers the screen, and only once the text has a size', () => {
  const screen = { width: 360, height: 640 }
  // A tile takes (20 + 100) * (80 + 100) = 21600, the screen 640 * 1.2 * 360 = 276480; the
  // quotient 12.8 is cut to 12.
  expect(tileCount(screen, { width: 80, height: 20 }, 50)).toBe(12)
  expect(tileCount(screen, { width: 0, height: 0 }, 50)).toBe(0)
})

it('writes a name that arrives late, as text', async () => {
  let resized = () => {}
  vi.stubGlobal(
    'ResizeObserver',
    class {
      constructor(report: () => void) {
        resized = report
      }
      observe() {}
      disconnect() {}
    },
  )
  const { host, set } = show(QorWatermark, { watermark: '', margin: 0 })
  resized()
  await set({})
  expect(host.querySelectorAll('.tiles > *')).toHaveLength(0)

  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockReturnValue(new DOMRect(0, 0, 200, 400))
  await set({ watermark: '<img src=x>' })
  resized()
  await set({})
  expect(host.querySelector('.tiles')?.firstElementChild?.textContent).toBe('<img src=x>')
  // Read as HTML, the name would have made a picture.
  expect(host.querySelector('img')).toBeNull()
})
