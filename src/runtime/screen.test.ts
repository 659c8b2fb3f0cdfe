/*
 * Checks where the watermark's copies are placed, and how `capture` rejects without a page.
 */
import { expect, test } from 'vitest'
import { appWaterMark, capture } from './screen'

test('the watermark covers the screen thirty times and lets taps through', () => {
  // Zero counts as not given, so 0.1 is expected below.
  appWaterMark({ opacity: 0 })
  const layer = document.getElementById('water-mark')!
  const copies = [...layer.children] as HTMLElement[]
  const place = ({ style }: HTMLElement) => [style.left, style.top]
  expect([copies.length, copies[0].textContent, layer.style.opacity]).toEqual([30, '这是水印', '0.1'])
  // Copies are appended column by column, six to each: index 7 is column 1, row 1, hence left 100
  // + 20 and top 50 + 150.
  expect([place(copies[0]), place(copies[7]), place(copies[29])]).toEqual([
    ['20px', '0px'],
    ['120px', '200px'],
    ['420px', '950px'],
  ])
  expect(layer.style.pointerEvents).toBe('none')
})

test('without a page there is nothing to take a picture of', async () => {
  await expect(capture()).rejects.toEqual({ errMsg: 'capture:fail no page is open' })
})
