import { $base, clientMark } from '@/config/base'
import { clock, type Timer } from '@/runtime/clock'
import { net, type NetReply } from '@/runtime/net'
import { pages } from '@/runtime/pages'
import { $uStore, state, type Loose, type Open } from '@/store'
import { requestKey } from './request-key'
import { serviceClock } from './service-clock'
import { withIndicator } from './slow-request'
import { toast } from './uniapi/dialogs'
import { go } from './uniapi/navigation'
import { check, empty, parse, stringify } from './utils'

/** The service's reply. Empty if the request was refused or there was no reply. */
export interface Reply<T = Open> {
  status?: Loose
  msg?: string
  data?: T
  token?: string
  /** Only set to `THROTTLED`, if the service refused the request as too frequent. */
  statusCode?: number
  /** The request was sent, but no reply arrived, so it isn't known whether it was carried out. */
  isLost?: true
  /** Nothing was sent now: an earlier request has arrived whose reply got lost. */
  isFound?: true
  /** The service has answered that there is no such resource. */
  isAbsent?: true
}

/** The `data` of a paged list's reply. */
export interface Paged<Row = Open> {
  rows: Row[]
  total: number
}

interface RequestDescription {
  url: string
  method: 'GET' | 'POST' | 'PUT' | 'DELETE'
  header: Record<string, string>
  data?: Open
}

const SUCCESS = 200
const NOT_FOUND = 404
export const THROTTLED = 429
const TOKEN_RENEWED = 101
const SIGN_IN_EXPIRED = 102

/** In ms. How long the user can read why they have to sign in again. */
export const EXPIRED_NOTICE_TIME = 1500

const FAILURES: Record<number, string> = {
  403: '请求不合法',
  404: '请求服务不存在',
  429: '操作太频繁',
  500: '请求服务失败',
  502: '请稍等服务恢复',
}

/** Default messages for replies without a `msg`. Whoever made the request shows them, if at all. */
const QUIET_FAILURES: Record<number, string> = {
  // Networks such as a hotel's answer everything with their own sign-in page.
  200: '服务没有应答,请检查网络是否需要登录',
  401: '登录已失效,请重新登录',
  413: '内容过大,请减少后再提交',
  503: FAILURES[502],
  504: FAILURES[502],
}

/**
 * Field names, in lower case, that are left out of the requests kept for problem reports: what could be used to sign in,
 * and ID numbers.
 */
const SECRETS = new Set([
  'authorization',
  'token',
  'pwd',
  'repwd',
  'tmppwd',
  'openid',
  'appleid',
  'wxkey',
  'applekey',
  'code',
  'verify',
  'idcard',
])

/**
 * Requests whose reply doesn't update the token here: the sign-in itself stores it, if nobody else has signed in
 * meanwhile.
 */
const SIGN_INS = /^\/Unit\.Member\/(pwd|wx|apple)Login$/

/** Who sent each request, so that a late reply can't sign in the next user. */
const senders = new WeakMap<RequestDescription, { member: string; sentAt: number; isQuiet: boolean }>()
export const currentMember = () => state.vuex_user.userInfo?.uniquecode ?? ''

let isQuiet = false

/** Makes a request that nobody waits for: its failure isn't told. */
export function quietly<T>(send: () => T): T {
  isQuiet = true
  try {
    return send()
  } finally {
    isQuiet = false
  }
}

const settings = {
  baseUrl: $base.apiUrl,
  header: { 'content-type': 'application/json;charset=UTF-8' } as Record<string, string>,
  loadingText: '努力加载中~',
  loadingTime: 15000,
  loadingMask: true,
  /** Signs in without asking the user; false if the user has to do it. The App replaces this. */
  signIn: async () => false,
}

/** Whether the request was successful, so that `data` can be relied on. */
export function succeeded<T>(reply: Reply<T>): reply is Reply<T> & { data: T } {
  return Number(reply.status) === SUCCESS
}

/**
 * Whether the service has answered that the requested record doesn't exist, or isn't for this user. Then another try
 * won't help, unlike after a failure of the line or the service.
 */
export function isMissing({ status, data, isAbsent, isLost, statusCode }: Reply<unknown>): boolean {
  const answer = Number(status)
  if (answer === SUCCESS) return empty(data)
  return Boolean(isAbsent) || (answer < 500 && answer !== TOKEN_RENEWED && !isLost && !statusCode)
}

const isFullAddress = (url: string) => /^https?:\/\//.test(url)

function isProbe(url: string): boolean {
  const probe = $base.apiservice || $base.apitest
  return url === (isFullAddress(probe) ? probe : $base.apiUrl + probe)
}

/** Sent in the background: the message itself shows whether it has arrived, and its sender is told that it is queued. */
const isChatMessage = (url: string) => url === '/Chat/chatMessage'

function withEnvelope(own: Open): Open {
  const { vuex_user: user, vuex_device: device } = state
  const info = device.devInfo
  const always: Open = { expireflag: clientMark, port: user.port || 'school' }
  // Values that the caller has set are kept: a problem report, for example, may be about another device.
  const unlessGiven: Open = { softtype: $base.softtype, softname: $base.softname }

  if ($base.appunit) {
    Object.assign(always, { unit: $base.appunit, mini: $base.mini, mainid: $base.mainid })
    if (device.clientid) always.clientid = device.clientid
    if (user.pushid) always.pushid = user.pushid
    unlessGiven.role = user.role
  }
  if (device.from) always.from = device.from
  if (!empty(info)) {
    Object.assign(unlessGiven, {
      appid: info.appId,
      os: info.osName,
      brand: info.deviceBrand,
      model: info.deviceModel,
      version: info.appWgtVersion || info.appVersion,
    })
  }
  const missing = Object.entries(unlessGiven).filter(([name]) =>
    // Keep "0", which is a code in problem reports, and an empty name, which finds everything in a search.
    name === 'softname' ? own[name] === undefined : empty(own[name]) && own[name] !== '0',
  )
  return { ...own, ...Object.fromEntries(missing), ...always }
}

/**
 * A copy for problem reports, without secrets. Queries are removed as well, since they may contain some, even from
 * texts: browsers mention whole addresses in errors, and so do the error pages of firewalls.
 */
function withoutSecrets<T>(value: T): T {
  const text = JSON.stringify(value, (name, field) => {
    if (SECRETS.has(name.toLowerCase())) return undefined
    if (typeof field !== 'string') return field
    // In the address itself, the query may contain blanks, so remove everything after the "?".
    return name === 'url' ? field.split('?', 1)[0] : field.replace(/\?\S*/g, '')
  })
  return JSON.parse(text)
}

function beforeRequest(request: RequestDescription): RequestDescription | false {
  const { token, userInfo } = state.vuex_user
  if (!state.vuex_device.netStatus && !isProbe(request.url)) {
    if (!isQuiet && !isChatMessage(request.url)) toast('网络连接不可用')
    return false
  }
  senders.set(request, { member: currentMember(), sentAt: clock.now(), isQuiet })
  if (token) request.header.Authorization = token
  request.data = withEnvelope(parse<Open>(request.data, {}))
  $uStore('vuex_device.httpconfig', withoutSecrets(request))
  const isGuest = Number(userInfo?.guest) === 1
  return isGuest && request.method === 'POST' ? false : request
}

/** Sets the text of the banner, which is shown while the socket is disconnected. */
export function setBanner(text: string): void {
  const { errMsg, socket } = state.vuex_device
  if (socket !== 1 && errMsg.startsWith('通信服务器')) return
  $uStore('vuex_device.errMsg', text)
}

let leaving: Timer | undefined

/** Opens the sign-in page, but only once for several replies, and not if somebody has signed in meanwhile. */
function signInAgain(message: string, expiredToken: string): void {
  // Don't interrupt somebody who is already signing in.
  const isThere = () => `/${pages.current()?.route}` === $base.login
  const isOver = () => (state.vuex_user.token ?? '') !== expiredToken || isThere()
  if (isOver()) return
  toast(message)
  leaving ??= clock.setTimeout(() => {
    leaving = undefined
    if (isOver()) return
    $uStore('vuex_user.expired', expiredToken)
    go($base.login, 'reLaunch')
  }, EXPIRED_NOTICE_TIME)
}

function storeToken(token?: unknown): void {
  if (token !== state.vuex_user.token) $uStore('vuex_user.token', token)
}

function afterAnswer(body: Open, request: RequestDescription): unknown {
  $uStore('vuex_device.netStatus', 2)
  const status = Number(body[$base.apistatus || 'status'])
  const message = stringify(body[$base.apimsg || 'msg'])
  if (status === NOT_FOUND) {
    const text = message || '访问资源不存在'
    setBanner(text)
    if (!senders.get(request)?.isQuiet) toast(text)
    return { isAbsent: true }
  }
  setBanner('')
  if (status === SIGN_IN_EXPIRED) {
    signInAgain(message, request.header.Authorization ?? '')
    return {}
  }
  const isNews = body.token && !SIGN_INS.test(request.url)
  const isOwn = (senders.get(request)?.member ?? currentMember()) === currentMember()
  if (isOwn && (status === TOKEN_RENEWED || isNews)) storeToken(body.token)
  return body
}

function afterFailure(result: NetReply, request: RequestDescription): unknown {
  const { statusCode = 0, data, errMsg } = result
  let message = FAILURES[statusCode] ?? ''
  if (typeof data === 'string' && data.includes('防火墙')) message = '防火墙安全拦截'
  if (errMsg.includes('request:fail')) message = '请检查网络是否正常'
  $uStore('vuex_user.errMsg', stringify(withoutSecrets({ request, response: result })))
  // While offline, the connection check keeps failing. The banner says so without covering a form.
  const isKnown = isProbe(request.url) && state.vuex_device.netStatus !== 2
  const isTold = !isKnown && !isChatMessage(request.url) && !senders.get(request)?.isQuiet
  if (isTold) toast(message)
  const marks: Reply = {}
  // A gateway that timed out may have passed the request on.
  if (!statusCode || statusCode === SUCCESS || statusCode >= 500) marks.isLost = true
  // Callers that retry must be able to recognise throttling.
  if (statusCode === THROTTLED) marks.statusCode = statusCode
  if (message && empty(marks)) return data || {}
  const quiet = !message && { msg: QUIET_FAILURES[statusCode] ?? FAILURES[500] }
  return { ...quiet, ...(check(data, 'object') && data), ...marks }
}

/** Handles a reply. `result` is false if the request wasn't sent. */
function afterReply(result: NetReply | false, request: RequestDescription): unknown {
  if (!result) return {}
  const { statusCode, data, header } = result
  if (statusCode !== SUCCESS || !check(data, 'object')) return afterFailure(result, request)
  serviceClock.read(header?.date, senders.get(request)?.sentAt)
  return afterAnswer(data, request)
}

const interceptor = { request: beforeRequest, response: afterReply }

/** Whether the service rejected the request because the token has expired. */
export function isExpired(body: unknown): boolean {
  return check(body, 'object') && Number(body[$base.apistatus || 'status']) === SIGN_IN_EXPIRED
}

/**
 * Signs in again in the background, so that no page with unsent text has to close. 'done': the member's request can be
 * sent with the new token. 'impossible': the user has to sign in.
 */
export async function renewSession(
  expired: string | undefined,
  member: string,
): Promise<'done' | 'failed' | 'impossible'> {
  if (!expired) return 'impossible'
  if (expired === state.vuex_user.token) {
    $uStore('vuex_device.netStatus', 2)
    if (!(await settings.signIn())) return 'impossible'
  }
  const { token } = state.vuex_user
  return token && token !== expired && member === currentMember() ? 'done' : 'failed'
}

/** Sends a request. A loading indicator only appears for slow writes, since reads and chats run in the background. */
function transmit(request: RequestDescription): Promise<NetReply> {
  const reply = net.request({ ...request, url: addressOf(request.url) })
  return request.method === 'GET' || request.url.startsWith('/Chat/') ? reply : withIndicator(reply, settings)
}

function sender(method: RequestDescription['method']) {
  const send = async (url: string, data?: object, isRepeated = false): Promise<unknown> => {
    const described: RequestDescription = { url, method, header: { ...settings.header }, data: { ...data } }
    const member = currentMember()
    const request = interceptor.request(described)
    const result = request && (await transmit(request))
    if (!isRepeated && !SIGN_INS.test(url) && result && isExpired(result.data)) {
      const renewal = await renewSession(described.header.Authorization, member)
      if (renewal === 'done') return send(url, data, true)
      if (renewal === 'failed') return {}
    }
    return interceptor.response(result, described)
  }
  /** Always resolves, with the service's reply or with an empty record. */
  return async <T = Open>(url: string, data?: object): Promise<Reply<T>> =>
    // Replies are untrusted, so callers check the status before they rely on this type.
    (await send(url, data)) as Reply<T>
}

const addressOf = (url: string) => (isFullAddress(url) ? url : settings.baseUrl + url)

export const http = {
  get: sender('GET'),
  post: sender('POST'),
  put: sender('PUT'),
  delete: sender('DELETE'),
  setConfig: (changes: Partial<typeof settings>) => void Object.assign(settings, changes),
  interceptor,
  requestKey,
}
