/*
 * Checks the device facade as it behaves in a browser: the facts read from a user agent, the
 * stored id, the opening of addresses, the refusal of calls that need the native app, and the
 * visibility events. Clicks on links, the modal and the page's visibility are replaced by spies,
 * so that nothing is really opened or hidden.
 */
import { describe, expect, it, onTestFinished, vi } from 'vitest'
import { device } from './device'
import { readUserAgent } from './device/facts'
import { feedback } from './feedback'

const APPLE = 'AppleWebKit/605.1.15 (KHTML, like Gecko)'

describe('what the browser tells about the device', () => {
  // Each row holds a user agent, the number of touch points and the expected facts. The two
  // Macintosh rows share one text: with 5 touch points it is an iPad, whose version comes from
  // "Version/17.2"; with 0 it is a Mac with 10.15.7.
  it.each([
    [
      'Mozilla/5.0 (Linux; Android 13; SM-G991B Build/TP1A.220624.014; wv) AppleWebKit/537.36 Chrome/120.0 Mobile Safari/537.36',
      0,
      ['android', '13', 'SM-G991B', 'phone'],
    ],
    [
      'Mozilla/5.0 (Linux; Android 10; K) AppleWebKit/537.36 Chrome/120.0 Safari/537.36',
      5,
      ['android', '10', '', 'pad'],
    ],
    [
      `Mozilla/5.0 (iPhone; CPU iPhone OS 16_3_1 like Mac OS X) ${APPLE} Mobile/15E148`,
      5,
      ['ios', '16.3.1', 'iPhone', 'phone'],
    ],
    [
      `Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) ${APPLE} Version/17.2 Safari/605.1.15`,
      5,
      ['ios', '17.2', 'iPad', 'pad'],
    ],
    [
      `Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) ${APPLE} Version/17.2 Safari/605.1.15`,
      0,
      ['macos', '10.15.7', 'Macintosh', 'pc'],
    ],
    [
      'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 Chrome/120.0',
      0,
      ['windows', '10.0', '', 'pc'],
    ],
    ['Mozilla/5.0 (X11; Linux x86_64) AppleWebKit/537.36 Chrome/120.0', 0, ['linux', '', '', 'pc']],
  ])('reads %s with %i touch points', (ua, touchPoints, [osName, osVersion, deviceModel, deviceType]) => {
    expect(readUserAgent(ua, touchPoints)).toMatchObject({ osName, osVersion, deviceModel, deviceType })
  })

  it('keeps the id of this browser', () => {
    const { deviceId } = device.facts()
    // The id is 16 random bytes, each written as two hex digits, which makes 32.
    expect(deviceId).toMatch(/^[\da-f]{32}$/)
    expect(localStorage.getItem('device-id')).toBe(deviceId)
  })
})

describe('addresses', () => {
  const followed = () => {
    const links: string[] = []
    // It has to be a function with its own `this`, as the link is never added to the page and can
    // only be seen here.
    vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
      links.push(`${this.target}>${this.href}`)
    })
    return links
  }

  it('opens pages beside the app, other apps in place, and no script', async () => {
    const links = followed()
    await device.openUrl('https://school.example/help')
    await device.openUrl('weixin://')
    // Dialling drops the blank but keeps the plus, the hyphen and the semicolon.
    await device.dial('+86 138-0013;8000')
    // The scheme is compared in lower case, so capitals don't get past the list. The last two have
    // no scheme at all.
    for (const url of ['javascript:alert(1)', 'JavaScript:alert(1)', 'data:text/html,x', 'pages/index', '']) {
      await expect(device.openUrl(url)).rejects.toHaveProperty('errMsg')
    }
    expect(links).toEqual(['_blank>https://school.example/help', '>weixin://', '>tel:+86138-0013;8000'])
  })

  it('asks for another tap when the browser would block the new tab', async () => {
    const links = followed()
    // An inactive activation makes openUrl ask before it follows the link. The property must be
    // configurable, or it couldn't be deleted after the test.
    Object.defineProperty(navigator, 'userActivation', { value: { isActive: false }, configurable: true })
    onTestFinished(() => void Reflect.deleteProperty(navigator, 'userActivation'))
    const modal = vi.spyOn(feedback, 'modal')
    // Refusing comes first, as the links add up over both rounds: none after the refusal, one
    // after the consent.
    for (const isConfirmed of [false, true]) {
      modal.mockResolvedValueOnce({ errMsg: '', confirm: isConfirmed, cancel: !isConfirmed })
      await device.openUrl('https://school.example/cashier')
      expect(links).toHaveLength(isConfirmed ? 1 : 0)
    }
  })
})

it('refuses what a browser can not do', async () => {
  await expect(device.toBackground()).rejects.toHaveProperty('errMsg')
  await expect(device.exit()).rejects.toHaveProperty('errMsg')
  await expect(device.setBadge(3)).rejects.toHaveProperty('errMsg')
})

it('tells foreground and background apart until the listening ends', () => {
  const visibility = vi.spyOn(document, 'visibilityState', 'get')
  const fore = vi.fn()
  const back = vi.fn()
  const ends = [device.onForeground(fore), device.onBackground(back)]
  // The state is set before the event is sent, because the listeners read it from the document
  // when they are called.
  const become = (state: DocumentVisibilityState) => {
    visibility.mockReturnValue(state)
    document.dispatchEvent(new Event('visibilitychange'))
  }
  become('hidden')
  expect([fore.mock.calls.length, back.mock.calls.length]).toEqual([0, 1])
  become('visible')
  expect([fore.mock.calls.length, back.mock.calls.length]).toEqual([1, 1])
  ends.forEach((end) => end())
  become('hidden')
  // Still the one call from the first time the page was hidden, so the returned function did
  // remove the listener.
  expect(back).toHaveBeenCalledTimes(1)
})
