/*
 * Checks that the collapse's arrow isn't rotated at first and is rotated by 180 degrees once
 * `modelValue` is true.
 */
import { expect, it } from 'vitest'
import { show } from '../testing'
import QorCollapse from './qor-collapse.vue'

it('the arrow points up while it is open', async () => {
  const { find, set, close } = show(QorCollapse, { title: '任务详情' })
  const isUp = () => find('.arrow').style.transform.includes('rotate(180deg)')
  const folded = isUp()
  await set({ modelValue: true })
  expect([folded, isUp()]).toEqual([false, true])
  close()
})
