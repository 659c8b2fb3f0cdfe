/*
 * Loads a component through `later` with a loader that fails until `isOnline` is set, and taps the
 * retry button until the component appears.
 */
import { expect, it, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { later } from './later'
import { show } from './testing'

it('offers another try for a part that a dead spot keeps away', async () => {
  let isOnline = false
  const Part = defineComponent({
    props: { name: String },
    render: (part: { name: string }) => h('b', part.name),
  })
  const load = vi.fn(async () => {
    if (!isOnline) throw new Error('no network')
    // The tag makes Vue take `default` as the component, as with a real module.
    return { default: Part, [Symbol.toStringTag]: 'Module' }
  })
  const { host, find, close } = show(later(load).component, { name: '播放器', class: 'part' })
  await vi.waitUntil(() => host.querySelector('button'))
  expect(host.textContent).toBe('加载失败，点击重试')
  find('button').click()
  // Two tries come before the tap: one at mounting, one when the placeholder is created.
  await vi.waitUntil(() => load.mock.calls.length > 2)
  await vi.waitUntil(() => host.querySelector('button'))
  isOnline = true
  find('button').click()
  await vi.waitUntil(() => host.querySelector('b'))
  expect(find('.part').textContent).toBe('播放器')
  close()
})
