/*
 * Checks when a card reports a click: once for its title, body or Enter key, and not for a button
 * among its actions.
 */
import { expect, it, vi } from 'vitest'
import { h } from 'vue'
import { pressByKey } from '@/runtime/keyboard'
import QorButton from '../button/qor-button.vue'
import { show } from '../testing'
import QorCard from './qor-card.vue'

it('a tap on the title or the body opens the card once; a tap on a control inside does not', () => {
  const [open, approve] = [vi.fn(), vi.fn()]
  const card = show(
    QorCard,
    { title: '病假', onClick: open },
    {
      default: () => h('p', '发烧'),
      actions: () => h(QorButton, { onClick: approve }, () => h('b', '同意')),
    },
  )
  // Clicks the `<b>` inside the button, so the card has to recognise a control from an element
  // nested in it.
  card.find('footer b').click()
  expect([open.mock.calls.length, approve.mock.calls.length]).toEqual([0, 1])
  card.find('h3 button').click()
  card.find('p').click()
  // Two taps, two calls: the title's own button must not make its tap count twice.
  expect(open).toHaveBeenCalledTimes(2)
  card.close()
})

it.each([undefined, 'button'])('a card without a title is opened by Enter, once; role %s', (role) => {
  const open = vi.fn()
  const card = show(QorCard, { role, onClick: open })
  // Stands in for the page's key handling. It listens on the host, so the event must bubble.
  card.host.addEventListener('keydown', pressByKey)
  const enter = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true })
  card.find('[tabindex="0"]').dispatchEvent(enter)
  expect(open).toHaveBeenCalledOnce()
  card.close()
})
