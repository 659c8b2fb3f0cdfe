import { $base } from '@/config/base'
import { clock } from '@/runtime/clock'
import { pages, type NavigateMethod, type NavigateOptions, type PageRecord } from '@/runtime/pages'
import { resolveAddress } from '@/runtime/pages/address'
import { state, valueAt } from '@/store'
import { isExpired } from '@/store/member'
import { check, empty } from '../utils'
import { toast } from './dialogs'

const METHODS: NavigateMethod[] = ['navigateTo', 'redirectTo', 'reLaunch', 'switchTab', 'navigateBack']
const LOGIN_TOAST_TIME = 500

/** Finds the method by a part of its name, such as "redirect", "launch", "tab" or "back". */
function methodOf(text: string): NavigateMethod {
  const find = (nameOf: (method: string) => string) => METHODS.find((method) => nameOf(method).includes(text))
  return find((method) => method) ?? find((method) => method.toLowerCase()) ?? 'navigateTo'
}

const withSlash = (route: string) => (route.startsWith('/') ? route : `/${route}`)

const isOpenToAll = (route: string) => $base.notoken.includes(withSlash(route))

const hasToken = () => !empty(valueAt($base.token)) && !isExpired(state.vuex_user)

/** Whether the user has to sign in before this page can be opened. */
export const needsSignIn = (route: string) => $base.checkToken && !isOpenToAll(route) && !hasToken()

/** Whether opening the page needs a sign-in. Only calls from components are checked, not those from the library. */
function isGuarded(receiver: unknown, url: string): boolean {
  const isComponent = typeof receiver === 'object' && receiver !== null && '$el' in receiver
  return isComponent && needsSignIn(resolveAddress(url, pages.current()?.route ?? '', isOpenToAll).route)
}

function travel(method: NavigateMethod, options: NavigateOptions): void {
  // Callers who want to know about a failure pass `fail`.
  pages[method](options).catch(() => undefined)
}

/**
 * The options for going back from a page: it closes itself, even if another page is on top by now. Undefined if the
 * user has already closed it.
 */
function closingOf(receiver: unknown, options: NavigateOptions): NavigateOptions | undefined {
  if (!check(receiver, 'quote') || !('$page' in receiver)) return options
  const page = pages.stack().find((open) => open === receiver.$page)
  return page && { page, ...options }
}

let isLeading = false

/**
 * Opens the sign-in page after a short delay, so that the user can read why. Afterwards, it returns to the current
 * page.
 */
export function signInFirst(
  options: NavigateOptions = {},
  reason = '前往登录...',
  time = LOGIN_TOAST_TIME,
): void {
  const stay = () => {
    const error = { errMsg: 'navigateTo:fail not signed in' }
    options.fail?.(error)
    options.complete?.(error)
  }
  if (!$base.login) {
    toast('登录方可访问')
    return stay()
  }
  // Another tap during the delay changes nothing.
  if (isLeading) return stay()
  isLeading = true
  toast(reason, time, () => {
    isLeading = false
    if (page($base.login)) stay()
    else travel('navigateTo', Object.assign(options, { url: $base.login }))
  })
}

/**
 * Opens the sign-in page if nobody is signed in, and returns whether it did. Afterwards, it returns to the current
 * page.
 */
export function mustSignIn(): boolean {
  if (!empty(state.vuex_user.userInfo) && !isExpired(state.vuex_user)) return false
  signInFirst()
  return true
}

/**
 * Opens a page, or goes back with "back". The second argument can be the options, a delay in ms, or false to skip the
 * sign-in check.
 */
export function go(
  this: unknown,
  route: string | NavigateOptions = '',
  second: string | NavigateOptions | number | boolean = 'navigateTo',
  options: NavigateOptions = {},
  delay: number | string = 0,
  guarded = true,
): void {
  if (typeof route !== 'string') return go.call(this, '', 'navigateTo', route, delay, guarded)
  if (check(second, 'object')) return go.call(this, route, 'navigateTo', second, delay, guarded)
  if (typeof second === 'number') return go.call(this, route, 'navigateTo', {}, second, guarded)
  if (typeof second === 'boolean') return go.call(this, route, 'navigateTo', {}, 0, second)

  const isBack = route === 'back' || route === 'navigateBack'
  const method = methodOf(isBack ? route : String(second))
  if (method !== 'navigateBack') {
    options.url = route || options.url
    if (!options.url) return
    if (guarded && isGuarded(this, options.url)) return signInFirst(options)
  }
  const leave = () => {
    const journey = method === 'navigateBack' ? closingOf(this, options) : options
    if (journey) travel(method, journey)
  }
  const wait = Math.trunc(Number(delay))
  if (wait) clock.setTimeout(leave, wait)
  else leave()
}

/** The current page, whether it has this route, or all open pages. */
export function page(): PageRecord | undefined
export function page(route: string, all: true): PageRecord[]
export function page(route: string): boolean
export function page(route = '', all = false): PageRecord | PageRecord[] | boolean | undefined {
  if (all) return pages.stack().map((record) => ({ ...record }))
  const current = pages.current()
  if (!current) return undefined
  const own = withSlash(current.route)
  return route ? own === withSlash(route) : { ...current, route: own }
}
