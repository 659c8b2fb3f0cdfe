import { $base } from '@/config/base'
import { state, type Loose } from '@/store'
import { getAutoUrl } from './file'
import { go, unilogin } from './uniapi'
import { check, empty, parse, type Row } from './utils'

/** Upload limits in bytes. Kinds without a limit are missing. */
export interface SizeLimits {
  image?: number
  audio?: number
  video?: number
  file?: number
}

/** The methods of a page's `qor-paging` (reference `paging`). */
export interface PagedList {
  /**
   * Ends a load with a page of rows. `hasMore`: another page may follow, unless the service's total, which is NaN if it is
   * unknown, says otherwise.
   */
  complete(rows: unknown[], hasMore?: boolean, total?: number): void
  /**
   * Ends a load that has failed. `isAnswered`: the service has refused it, so that it has no rows. Returns whether the
   * list shows the reason.
   */
  fail(reason?: string, isAnswered?: boolean): boolean
  /** Loads from page 1. */
  reload(): void
  /** Loads the rows again, down to those in view. */
  refresh(): void
  pageSize(): number
  /** Returns a function that tells whether the request now running is still the latest. */
  trackRequest(): () => boolean
}

/** The methods of a page's form (reference `form`). */
interface CheckedForm {
  /** Returns the values, or undefined if a field is invalid. That field then shows its message. */
  validate(): Promise<Row | undefined>
}

const SIZE_SETTINGS = { image: 'img_size', audio: 'audio_size', video: 'video_size', file: 'file_size' }
const MEGABYTE = 1024 * 1024

/** Reads a property of the calling component, if it has one of this name. */
function own(receiver: unknown, name: string): unknown {
  return check(receiver, 'quote') && name in receiver ? Reflect.get(receiver, name) : undefined
}

const ownText = (receiver: unknown, name: string) => String(own(receiver, name) || '')

function isPagedList(value: unknown): value is PagedList {
  return typeof own(value, 'complete') === 'function'
}

function isCheckedForm(value: unknown): value is CheckedForm {
  return typeof own(value, 'validate') === 'function'
}

export function pagingOf(receiver: unknown): PagedList | undefined {
  if (!receiver) throw new Error('Outside a page, write the listener as a call: "reloadList()"')
  const list = own(own(receiver, '$refs'), 'paging')
  return isPagedList(list) ? list : undefined
}

/** Properties and methods that every component has. Its own member of the same name takes precedence. */
export const shared = {
  get vuex_domain() {
    return $base.baseUrl
  },
  get vuex_cdn() {
    return $base.cdnUrl
  },
  get vuex_cdns() {
    return $base.cdns
  },
  get error_img() {
    return $base.errorImg
  },
  get loading_img() {
    return $base.loadingImg
  },
  get isLogin() {
    return !empty(state.vuex_user.userInfo)
  },
  get isGuest() {
    return Number(state.vuex_user.userInfo?.guest) === 1
  },
  get netStatus() {
    return state.vuex_device.netStatus
  },

  /** Text of the offline banner; empty while connected. */
  get neterrMsg() {
    const { netStatus, socket, errMsg } = state.vuex_device
    if (netStatus === 0) return '网络连接不可用'
    if (netStatus === 1) return '无法访问互联网'
    return netStatus === 2 && socket !== 1 ? errMsg : ''
  },

  get getMaxsize(): SizeLimits {
    const config = parse<Record<string, unknown>>(state.vuex_user.totalconfig, {})
    const limits: SizeLimits = {}
    for (const [kind, setting] of Object.entries(SIZE_SETTINGS)) {
      const megabytes = Math.trunc(Number(config[setting]))
      if (megabytes > 0) Object.assign(limits, { [kind]: megabytes * MEGABYTE })
    }
    return limits
  },

  go,

  unilogin,

  /** The address from which a stored file is loaded. */
  getLinkSrc(path: string, domain = '', cdn = ''): string {
    return getAutoUrl(
      path,
      domain || $base.baseUrl || ownText(this, 'domain'),
      cdn || $base.cdns || $base.cdnUrl || ownText(this, 'cdn'),
    )
  },

  getBackimg(): string {
    return this.getLinkSrc(state.vuex_user.school?.background?.[0] || '/uploads/soft/dellby/back.jpg')
  },

  /** The school's logo. */
  getAvatarimg(): string {
    return this.getLinkSrc(state.vuex_user.school?.logo || $base.errorImg)
  },

  /** Does nothing; components that play media override it. */
  play(_item?: unknown): void {},

  /**
   * Ends a load of the page's list with a page of rows, or without arguments, as failed. A total without rows means an
   * empty page, since the service may omit an empty list.
   *
   * For rows as the service sent them, with their total: a page that isn't full, or a missing total, ends the list.
   * Without a total, or when the page hides some of the rows, use `completeRows` (src/common/list.ts).
   */
  completeData(rows?: unknown[] | null, total?: Loose, limit = 0): void {
    const list = pagingOf(this)
    if (!list) return
    if (rows === undefined && total === undefined) return void list.fail()
    const page = rows ?? []
    const size = limit || list.pageSize()
    const all = Number(total) || NaN
    list.complete(page, all > size && page.length === size, all)
  },

  /** Loads the page's list from page 1, after a tab, filter or search changed. */
  reloadList(): void {
    pagingOf(this)?.reload()
  },

  /** Loads the page's list again, down to the rows in view, and keeps the scroll position. */
  refreshList(): void {
    pagingOf(this)?.refresh()
  },

  /** Validates the page's form (reference `form`). Returns its values, or undefined if a field is invalid. */
  async validateForm(): Promise<Row | undefined> {
    const form = own(own(this, '$refs'), 'form')
    if (!isCheckedForm(form)) throw new Error('The page has no form with the reference "form"')
    return form.validate()
  },
}
