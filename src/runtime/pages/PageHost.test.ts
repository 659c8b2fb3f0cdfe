/*
 * Mounts the page host with three routes and two tabs, then uses it in one long test by clicks,
 * focus and key presses as well as by calls on `pages`. The steps depend on their order: each
 * begins with the page stack, tab bar and focus that the one before has left. Calls on `pages` are
 * awaited, while the effect of a click is polled with `vi.waitFor`, since a click returns no
 * promise.
 */
import { createApp, nextTick } from 'vue'
import { expect, it, vi } from 'vitest'
import { installPages, pages, type TabItem } from '../pages'
import PageHost from './PageHost.vue'

const tab = (pagePath: string, text: string): TabItem => ({
  pagePath,
  text,
  iconPath: '/static/images/a.png',
  selectedIconPath: '/static/images/b.png',
})

/**
 * Takes the last match in document order, because two open pages can bear the same label, as the
 * 'List' pages do below.
 */
const named = (name: string) => [...document.querySelectorAll(`[aria-label="${name}"]`)].at(-1) as HTMLElement
const tabs = () => [...document.querySelectorAll<HTMLElement>('[role=tab]')]

it('shows tabs, bar and pages as a person meets them, and answers callbacks', async () => {
  const app = createApp(PageHost)
  installPages(app, {
    routes: [
      { path: 'pages/home', titleText: 'Home', isTabBar: true },
      { path: 'pages/me', isTabBar: true },
      { path: 'office/list', titleText: 'List', buttons: [{ text: 'New' }] },
    ],
    tabs: [tab('pages/home', 'Home'), tab('pages/me', 'Me')],
    title: 'School',
    load: async () => ({ default: { render: () => 'screen' } }),
  })
  app.mount(document.body.appendChild(document.createElement('div')))
  await vi.waitFor(() => expect(pages.current()?.route).toBe('pages/home'))
  tabs()[1].click()
  // The route 'pages/me' has no `titleText`, so the title of the setup is shown.
  await vi.waitFor(() => expect(document.title).toBe('School'))
  expect(tabs().map((item) => item.ariaSelected ?? item.getAttribute('aria-selected'))).toEqual([
    'false',
    'true',
  ])

  await pages.tabBar.setItem({ index: 0, visible: false })
  await pages.tabBar.setBadge({ index: 1, text: '3' })
  // Two tabs have the indexes 0 and 1, so index 2 has to be refused.
  await expect(pages.tabBar.showRedDot({ index: 2 })).rejects.toHaveProperty('errMsg')
  await nextTick()
  expect(tabs().map((item) => item.textContent)).toEqual([expect.stringMatching(/3\s*Me/)])

  const calls: string[] = []
  const told = (name: string) => (result: { errMsg: string }) => calls.push(`${name} ${result.errMsg}`)
  const callbacks = { success: told('success'), fail: told('fail'), complete: told('complete') }
  await pages.navigateTo({ url: '/office/list', ...callbacks })
  // Having a `fail` callback only prevents an unhandled rejection. The returned promise still
  // rejects, so an `await` has to catch it.
  await pages.navigateTo({ url: '/nowhere', ...callbacks }).catch(() => undefined)
  expect(calls).toEqual([
    'success navigateTo:ok',
    'complete navigateTo:ok',
    'fail navigateTo:fail page "/nowhere" is not found',
    'complete navigateTo:fail page "/nowhere" is not found',
  ])
  pages.setTitle('Rows')
  await nextTick()
  expect(document.title).toBe('Rows')
  expect(named('Rows').textContent).toContain('New')
  named('返回').click()
  await vi.waitFor(() => expect(pages.current()?.route).toBe('pages/me'))

  // The mock only records the callbacks, so the test decides when a frame is drawn. Taking them
  // from the list one by one also runs those that a callback requests in turn.
  const frames = vi.spyOn(window, 'requestAnimationFrame').mockReturnValue(0)
  const drawFrames = () => {
    while (frames.mock.calls.length) frames.mock.calls.shift()?.[0](0)
  }
  await pages.navigateTo({ url: '/office/list' })
  drawFrames()
  expect(document.activeElement).toBe(named('List'))
  const field = document.body.appendChild(document.createElement('input'))
  await pages.navigateTo({ url: '/office/list?again=1' })
  // The user is quicker than the frame: focus that is already in a field must not be moved to the
  // new page.
  field.focus()
  drawFrames()
  expect(document.activeElement).toBe(field)
  frames.mockRestore()

  const closed: string[] = []
  const escape = () => window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', cancelable: true }))
  pages.onClose(() => closed.push('panel'))
  pages.onClose(() => closed.push('select in it'))
  escape()
  expect(closed).toEqual(['select in it'])
  escape()
  // No pop-up is left for the third key press, so `closed` must not grow.
  escape()
  expect(closed).toEqual(['select in it', 'panel'])

  field.remove()
  const button = [...document.querySelectorAll<HTMLElement>('button')].findLast(
    ({ textContent }) => textContent.trim() === 'New',
  )!
  button.focus()
  await pages.navigateTo({ url: '/office/list?again=2' })
  // Moves the focus off the button, so that finding it there again proves that going back has
  // restored it.
  named('List').focus()
  await pages.navigateBack()
  await vi.waitFor(() => expect(document.activeElement).toBe(button))
  app.unmount()
})
