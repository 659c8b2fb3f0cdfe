/*
 * Mounts the component once for all tests and drags it with made-up touch events. The tests share
 * `refreshing`, the `refresh` mock and the scroll position, which `afterEach` resets. Calling
 * `refresh` sets `refreshing`, which the render function passes back in as a prop.
 */
import { createApp, h, nextTick, ref } from 'vue'
import { afterEach, expect, it, vi } from 'vitest'
import PullRefresh from './PullRefresh.vue'

const refreshing = ref(false)
const refresh = vi.fn(() => void (refreshing.value = true))
const scroller = document.createElement('div')
const app = createApp({ render: () => h(PullRefresh, { refreshing: refreshing.value, onRefresh: refresh }) })
app.mount(scroller)

async function drag(...way: [x: number, y: number][]) {
  const touch = (type: string, [clientX, clientY]: [number, number]) =>
    Object.assign(new Event(type, { cancelable: true }), { touches: [{ clientX, clientY }] })
  const page = scroller.firstElementChild!
  page.dispatchEvent(touch('touchstart', way[0]))
  for (const point of way.slice(1)) page.dispatchEvent(touch('touchmove', point))
  await nextTick()
  // Read before the finger is lifted; undefined if no status is shown.
  const words = page.querySelector('[role=status]')?.textContent
  page.dispatchEvent(touch('touchend', way[0]))
  await nextTick()
  return words
}

afterEach(async () => {
  refreshing.value = false
  // Clears only the recorded calls; the mock goes on setting `refreshing`.
  refresh.mockClear()
  scroller.scrollTop = 0
  await nextTick()
})

it('loads anew when it is let go far enough down, once', async () => {
  expect(await drag([0, 0], [0, 30])).toBe('下拉即可刷新...')
  expect(refresh).not.toHaveBeenCalled()
  expect(await drag([0, 0], [0, 30], [0, 90])).toBe('释放即可刷新...')
  // The drag before has started a refresh that is still running, so this one must not start
  // another.
  expect(await drag([0, 0], [0, 90])).toBe('加载中...')
  expect(refresh).toHaveBeenCalledOnce()
})

it('leaves swipes and scrolling alone, until the page is at its top', async () => {
  // The first move decides: 40 sideways and 10 down is a swipe, however far down it goes
  // afterwards.
  expect(await drag([0, 0], [40, 10], [40, 200])).toBeUndefined()
  expect(await drag([0, 90], [0, 60], [0, 200])).toBeUndefined()
  scroller.scrollTop = 100
  expect(await drag([0, 0], [0, 90])).toBeUndefined()
  expect(refresh).not.toHaveBeenCalled()
})

it('goes back up when the page refuses at once', async () => {
  // `refreshing` stays false here, so no change of the prop tells the component to go back up.
  refresh.mockImplementationOnce(() => undefined)
  await drag([0, 0], [0, 90])
  await nextTick()
  expect(scroller.querySelector('[role=status]')).toBeNull()
})
