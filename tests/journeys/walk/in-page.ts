// These functions run in the browser, so they can't use anything outside themselves.

/**
 * Opens an address, and resolves when another page is on top, which may be one it redirects to. A screen that closes
 * again at once is recognised by its message, `refusal`.
 */
export function openAddress([address, timeout, refusal]: readonly [string, number, string]): Promise<void> {
  const topPage = () => document.querySelector('.host > .page:not([inert])')
  const before = topPage()
  if (location.hash === `#${address}`) return Promise.resolve()
  return new Promise((resolve, reject) => {
    setTimeout(() => reject(new Error("the page didn't open")), timeout)
    new MutationObserver((_, observer) => {
      const isDone = refusal ? document.body.textContent?.includes(refusal) : topPage() !== before
      if (!isDone) return
      observer.disconnect()
      resolve()
    }).observe(document.body, {
      childList: true,
      subtree: true,
      characterData: true,
      attributeFilter: ['inert'],
    })
    location.hash = address
  })
}

/** Returns the visible faults of the page on top, such as a blank page or "undefined" in a text. */
export function visibleFaults(): string[] {
  const body = document.querySelector<HTMLElement>('.host > .page:not([inert]) > .body')
  if (!body) return ['no page']
  const faults: string[] = []

  const media = [...body.querySelectorAll('img, svg, canvas, video, iframe, input, textarea')]
  if (!body.innerText.trim() && !media.some((element) => element.getClientRects().length))
    faults.push('blank page')

  for (const scroller of [document.documentElement, ...body.querySelectorAll('.scroller')]) {
    const excess = scroller.scrollWidth - scroller.clientWidth
    if (excess > 1) faults.push(`${excess} px too wide`)
  }

  const fields = [...body.querySelectorAll<HTMLInputElement>('input, textarea')]
  const texts = [document.body.innerText, ...fields.flatMap(({ value, placeholder }) => [value, placeholder])]
  const leak = texts.join('\n').match(/.{0,20}(undefined|NaN|\[object \w+\]|Invalid Date).{0,20}/)
  if (leak) faults.push(`shows "${leak[0]}"`)
  return faults
}

/** The text by which the page says that there is no data. Undefined if it also says that loading has failed. */
export function emptinessClaimed(): string | undefined {
  const notes = [...document.querySelectorAll<HTMLElement>('.qor-empty:not([inert] *)')]
    .filter((note) => note.getClientRects().length)
    .map(({ innerText }) => innerText)
  return notes.some((text) => text.includes('加载失败'))
    ? undefined
    : notes.find((text) => !/加载中/.test(text))
}
