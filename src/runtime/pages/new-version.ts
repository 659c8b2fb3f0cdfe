import { clock } from '../clock'
import { feedback } from '../feedback'
import type { Missed, PageStack } from './stack'

/** In session storage: the version that the last reload was for, and the page to open after it. */
const RELOADED_FOR = 'reloadedFor'
const MISSED_PAGE = 'missedPage'
const CHECK_TIMEOUT = 5000

/** The entry script's name changes with every build. */
const versionOf = (page: Document) =>
  page.querySelector('script[type="module"][src]:not(#stand-ins)')?.getAttribute('src')

/** The deployed version, if it differs from the running one. */
async function newerVersion(): Promise<string | undefined> {
  const request = new AbortController()
  clock.setTimeout(() => request.abort(), CHECK_TIMEOUT)
  const reply = await fetch(location.pathname, { cache: 'reload', signal: request.signal })
  const deployed = reply.ok && versionOf(new DOMParser().parseFromString(await reply.text(), 'text/html'))
  return deployed && deployed !== versionOf(document) ? deployed : undefined
}

/** Any page above the tabs may be a form; a tab counts when one of its fields is filled. */
function mayHoldInput({ view }: PageStack): boolean {
  const fields = document.querySelectorAll<HTMLInputElement>('input, textarea')
  return view.stack.some(({ definition }) => !definition.isTabBar) || [...fields].some(({ value }) => value)
}

/** A deployment removes the old version's screens. False when that isn't why one failed to load. */
export async function offerNewVersion(stack: PageStack): Promise<boolean> {
  const { missed } = stack.view
  const version = await newerVersion()
  // A cache that keeps serving the old version must not cause endless reloads.
  if (!version || version === sessionStorage.getItem(RELOADED_FOR)) return false
  if (mayHoldInput(stack)) {
    const { confirm } = await feedback.modal({
      title: '发现新版本',
      content: '更新后才能打开该页面，尚未提交的内容将会丢失。',
      cancelText: '稍后',
      confirmText: '立即更新',
      ofApp: true,
    })
    if (!confirm) return true
  }
  sessionStorage.setItem(RELOADED_FOR, version)
  if (missed) sessionStorage.setItem(MISSED_PAGE, JSON.stringify(missed))
  location.reload()
  return true
}

/** Opens the page for which the new version was loaded. */
export async function openMissedPage(stack: PageStack): Promise<void> {
  const stored = sessionStorage.getItem(MISSED_PAGE)
  if (!stored) return
  sessionStorage.removeItem(MISSED_PAGE)
  const { method, url }: Missed = JSON.parse(stored)
  await stack.open(method, { url })
}
