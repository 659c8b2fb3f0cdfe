import { clock } from '../clock'
import { feedback } from '../feedback'
import type { Missed, PageStack } from './stack'

/** Keys in session storage: the version that the last reload was for, and the page to open after the reload. */
const RELOADED_FOR = 'reloadedFor'
const MISSED_PAGE = 'missedPage'
const CHECK_TIMEOUT = 5000

/** A build's version: the name of its entry script, which changes with every build. */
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

/**
 * Whether a reload could lose input. Any page above the tabs may be a form; on a tab, check whether a field is filled.
 */
function mayHoldInput({ view }: PageStack): boolean {
  const fields = document.querySelectorAll<HTMLInputElement>('input, textarea')
  return view.stack.some(({ definition }) => !definition.isTabBar) || [...fields].some(({ value }) => value)
}

/**
 * If a screen is missing because a new version was deployed, reloads the app. Returns false if there is no new version.
 */
export async function offerNewVersion(stack: PageStack): Promise<boolean> {
  const { missed } = stack.view
  const version = await newerVersion()
  // A cache that keeps serving the old version must not cause endless reloads.
  if (!version || version === sessionStorage.getItem(RELOADED_FOR)) return false
  if (mayHoldInput(stack)) {
    const { confirm } = await feedback.modal({
      title: '发现新版本',
      content: '更新后才能打开该页面，尚未提交的内容可能会丢失。',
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

/** After the reload, opens the page that was missing. */
export async function openMissedPage(stack: PageStack): Promise<void> {
  const stored = sessionStorage.getItem(MISSED_PAGE)
  if (!stored) return
  sessionStorage.removeItem(MISSED_PAGE)
  const { method, url }: Missed = JSON.parse(stored)
  await stack.open(method, { url })
}
