/*
 * Compares the middle of a play sign with that of its button, so a sign that other styles push up
 * or down is noticed.
 */
import { expect } from 'vitest'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { card } from '../steps.ts'

journey(
  "a screen's own styles hold over the app's: a video's play sign lies on its picture",
  async ({ phone }) => {
    await comeBackAs(phone, 'teacher', '/pages_teach/prepare/index')
    const video = card(phone, '微课').first().getByRole('button', { name: '打开微课' })
    const middleOf = async (element: typeof video) => {
      // Rounding to whole pixels keeps fractions in the layout from failing the comparison.
      const { y, height } = (await element.boundingBox())!
      return Math.round(y + height / 2)
    }
    await video.scrollIntoViewIfNeeded()
    expect(await middleOf(video.locator('.play'))).toBe(await middleOf(video))
  },
)
