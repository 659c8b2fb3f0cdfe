/*
 * Checks that an average given as text, here 4.3, fills four stars wholly and the fifth to 30%,
 * and that the label tells the exact number.
 */
import { expect, test } from 'vitest'
import { show } from '../testing'
import QorStars from './qor-stars.vue'

const filledParts = ({ host }: ReturnType<typeof show>) =>
  [...host.querySelectorAll('i')].map((star) => star.style.getPropertyValue('--filled'))

test('an average shows as much of a star as it holds', () => {
  const average = show(QorStars, { modelValue: '4.3', readonly: true })
  expect(filledParts(average)).toEqual(['100%', '100%', '100%', '100%', '30%'])
  expect(average.find('[role=img]').getAttribute('aria-label')).toBe('4.3星')
  average.close()
})
