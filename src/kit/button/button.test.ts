/*
 * Checks that `busy` blocks both the click event and the form's submission, and that both work
 * again without it.
 */
import { expect, it, vi } from 'vitest'
import { show } from '../testing'
import QorButton from './qor-button.vue'

it('a busy button neither reports a tap nor submits its form', async () => {
  const onClick = vi.fn()
  const button = show(QorButton, { busy: true, submit: true, onClick })
  const submits = () => button.find('button').dispatchEvent(new MouseEvent('click', { cancelable: true }))
  // `dispatchEvent` returns false when a listener has called `preventDefault`.
  expect(submits()).toBe(false)
  expect(onClick).not.toHaveBeenCalled()
  await button.set({ busy: false })
  expect(submits()).toBe(true)
  expect(onClick).toHaveBeenCalledOnce()
  button.close()
})
