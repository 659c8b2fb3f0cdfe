import { forgetTyped, stopStoringTyped } from '@/common/forms/typed-items'
import { withDue } from '@/common/kept-config'
import { $base } from '@/config/base'
import { appConfig } from '@/config/routes'
import { api } from '@/lib/api/start-up'
import { child } from '@/lib/rows'
import { currentMember, EXPIRED_NOTICE_TIME, http, succeeded, type Reply } from '@/lib/http'
import { getSystem, go, signInFirst, toast } from '@/lib/uniapi'
import { check, empty, isRecord, parse, toText } from '@/lib/utils'
import { clock } from '@/runtime/clock'
import { events } from '@/runtime/events'
import { late } from '@/runtime/late'
import { $uStore, state, type Open, type School, type User, type UserInfo } from '@/store'
import { isExpired } from '@/store/member'
import { appService } from './app'
import { followLists, followSchool, outdateLists } from './list-fetches'
import { endLoginRetries } from './login-retry'
import { listOf, settingsOf, signedOut } from './user-record'

declare module '@/runtime/events' {
  interface GlobalEvents {
    'user-login': [member: UserInfo]
  }
}

/** A member's account, as returned by a sign-in, including settings. */
export interface Account extends UserInfo {
  port?: string
  nodes?: Open[]
  dutyes?: Open[]
  sender?: Open[]
  /** As JSON text. */
  config?: string
  unitconfig?: Open
  reg?: Open[]
  totalconfig?: User['totalconfig']
}

interface SignIn {
  /** Whether an automatic sign-in is running. */
  logining: boolean
  /** Counts sign-ins and sign-outs, to ignore replies to requests that were made before the last one. */
  signInCount: number
  /** When an expired session was last renewed, in ms. */
  renewedAt: number
  /** Signs in again in the background with the stored credentials. */
  _initLogin(): void
  _stayIn(): void
  /** Signs in again after the session has expired. Returns false if the user has to do it. */
  _renewSession(): Promise<boolean>
  /** Signs out, but keeps the credentials for the next automatic sign-in. */
  _endSession(): void
  _signInAgain(way: SilentWay, credentials: Open): Promise<void>
  _takeReply(way: SilentWay, reply: Reply<Account>): void
  pwdLogin(nick: string, pwd: string): Promise<void>
  wxLogin(openid: string): Promise<void>
  appleLogin(appleid: string): Promise<void>
  /** Stores the reply to a sign-in. Returns false if the account belongs to another edition of the app. */
  dealLoginInfo(response: Reply<Account>, callback?: () => void): Reply<Account> | false
  /**
   * Signs out, and clears the user record except for the device's fields and those in `keep` ("username#openid"). With
   * null, everything is cleared.
   */
  resetUser(keep?: string | null): void
  /** Signs out on purpose, which also removes unsent text. Resolves when the service has been told. */
  signOut(keep?: string | null): Promise<void>
  getSchool(params?: Open): Promise<Reply<SchoolData>>
  /**
   * Loads the lists and logs in on the socket, if somebody is signed in. With `renew` false, the lists are only loaded
   * if they may be outdated.
   */
  loginSocket(renew?: boolean): Promise<unknown> | undefined
  /** Only logs in on the socket. */
  _loginConnection(): Promise<unknown> | undefined
  logoutSocket(): Promise<unknown>
}

type SilentWay = 'pwdLogin' | 'wxLogin' | 'appleLogin'

declare module './app' {
  interface App extends SignIn {}
}

const { renewTerm } = late(() => import('./extras'))

interface SchoolData extends Open {
  unit?: Open
  /** 1 means that the school is the same as the unit. */
  school?: Open | number
}

const KEPT_FOR_SIGN_IN = 'username#pwd#openid#appleid#clientid#agree#clockable#clockmessage#clockSearchList'
const BESIDE_THE_MEMBER = 'nodes,dutyes,sender,config,unitconfig,datatype,dictionary'
const SCHOOL_FACTS = 'appinfo,bureau'
const DICTIONARIES = 'leave,grade,subject,datatype,dictionary,version'

/** For each way of signing in, the credential to remove if the service's message shows that it is wrong. */
const REFUSALS: Record<SilentWay, { credential: 'pwd' | 'openid' | 'appleid'; words: RegExp }> = {
  pwdLogin: { credential: 'pwd', words: /密码不正确$/ },
  wxLogin: { credential: 'openid', words: /未绑定/ },
  appleLogin: { credential: 'appleid', words: /未绑定/ },
}

/** In ms. If a session expires sooner than this after signing in, don't renew it again, or it would never end. */
const FRESH_TIME = 60_000
/** In ms. */
const TAB_RETRY_TIME = 1500

/**
 * Whether the stored password is the initial one, tried automatically after registering a child. Accounts that already
 * exist have their own.
 */
const isFirstPassword = ({ pwd }: User) => !empty(pwd) && pwd === import.meta.env.VITE_PARENT_PASSWORD

const isGuest = ({ guest }: UserInfo) => Number(guest) === 1

/**
 * Whether the school's lists are missing. Their request may have failed, or the app may not have started on the home
 * page.
 */
const lacksDictionaries = () => empty(state.vuex_user.grade)

/** The unit that was last requested. */
let latestUnit = ''

/** Whether there are credentials for an automatic sign-in. */
export function hasCredentials({ openid, username, pwd }: User): boolean {
  return Boolean(openid || (username && pwd))
}

/** The edition of the app that an account belongs to; '' if it is this one. */
export function otherEdition({ uniquecode = '', school_id }: UserInfo): '' | 'Dorrimel' | 'Pellaby' {
  const isLonely = uniquecode.startsWith('usr') && empty(school_id)
  const edition = uniquecode.startsWith('par') ? 'Dorrimel' : isLonely ? 'Pellaby' : ''
  return edition === $base.softname ? '' : edition
}

function roleOf(code = ''): string {
  if (code.startsWith('stu')) return 'stu'
  return code.startsWith('par') ? 'parent' : 'teach'
}

/** The member's settings, updated with those not yet sent to the service. Settings of another member are dropped. */
function ownSettings(user: User, { config, uniquecode }: Account): Pick<User, 'config' | 'configdue'> {
  const { configcode, configdue = {} } = user
  const isOwn = !configcode || configcode === uniquecode
  if (!isOwn) return { config: settingsOf(config), configdue: {} }
  return { config: empty(config) ? user.config : withDue(settingsOf(config), configdue), configdue }
}

/** The user record after a sign-in. Fields missing in the reply are removed, except the member's own settings. */
function signedIn(user: User, account: Account, token?: string): User {
  const { port } = account
  return {
    ...user,
    nodes: listOf(account.nodes),
    duty: listOf(account.dutyes),
    sender: listOf(account.sender),
    regs: listOf(account.reg),
    unitconfig: settingsOf(account.unitconfig),
    totalconfig: settingsOf(account.totalconfig),
    token,
    ...ownSettings(user, account),
    configcode: account.uniquecode,
    download: `${$base.download}/${account.uniquecode}`,
    userInfo: child(account, BESIDE_THE_MEMBER, 'except'),
    role: roleOf(account.uniquecode),
    port: port || user.port,
  }
}

/** Replaces "background", a record or list of pictures in JSON, by their addresses. */
export function withPictures(unit: Open): School {
  const pictures = Object.values(parse<object>(unit.background, []))
  return { ...unit, background: pictures.filter(isRecord).map(({ url }) => toText(url)) }
}

/** The unit that the member belongs to. For parents, it is the school of the selected child, by default the first. */
function unitOf({ userInfo, role, child: children }: User): unknown {
  if (role !== 'parent') return userInfo?.school_id
  const classes = children?.[0]?.classes
  const first = isRecord(classes) ? classes.school_id : undefined
  return state.vuex_child.school_id || first || userInfo?.school_id
}

export default appService<Omit<SignIn, 'logining' | 'signInCount' | 'renewedAt'>>({
  data: () => ({ logining: false, signInCount: 0, renewedAt: -FRESH_TIME }),

  onLaunch() {
    http.setConfig({ signIn: () => this._renewSession() })
    if (!this.isLogin) return
    // On a bad network, the sign-in takes long, and people want to chat before its reply.
    const mine = identityOf(state.vuex_user.userInfo ?? {})
    $uStore('vuex_chat.mine', mine)
    this.$socket.speakFor(mine.id)
  },

  events: {
    'signed-out-elsewhere'() {
      const wasSignedIn = this.isLogin
      stopStoringTyped()
      this.resetUser('username')
      if (!wasSignedIn) return
      void this.logoutSocket()
      this._followTabs()
      // Reopen the app, since the open pages still show the member's data.
      go(`/${appConfig.entryPagePath}`, 'reLaunch')
    },
  },

  methods: {
    _initLogin() {
      if (state.vuex_device.netStatus !== 2) return
      const { openid, username, pwd, token, userInfo = {} } = state.vuex_user
      if (openid) void this.wxLogin(openid)
      else if (username && pwd) void this.pwdLogin(username, pwd)
      else if (token && !empty(userInfo) && !isGuest(userInfo)) this._stayIn()
      else this._endSession()
    },

    _endSession() {
      this.resetUser(KEPT_FOR_SIGN_IN)
      this._followTabs()
    },

    // Browsers lose the password on a reload, but the token is still valid.
    _stayIn() {
      const { userInfo = {} } = state.vuex_user
      if (lacksDictionaries()) this.getSchool().catch(() => undefined)
      const isStaff = userInfo.uniquecode?.startsWith('usr')
      if (isStaff) void this.clockinIndex()
      events.emit('user-login', userInfo)
      if (isExpired(state.vuex_user)) return
      if (isStaff) renewTerm(userInfo).catch(() => undefined)
      void this.loginSocket(false)
    },

    async _renewSession() {
      const isFresh = clock.now() - this.renewedAt < FRESH_TIME
      const { token } = state.vuex_user
      if (!this.logining && (isFresh || !hasCredentials(state.vuex_user))) return false
      const isOver = new Promise<void>((resolve) => {
        this.$watch('signInCount', () => resolve(), { once: true })
      })
      this._initLogin()
      await isOver
      if (token !== state.vuex_user.token) this.renewedAt = clock.now()
      return true
    },

    // The current session remains in use until the reply arrives, so that requests don't fail and pages don't close.
    async _signInAgain(way, credentials) {
      if (this.logining) return
      const { signInCount } = this
      const { port } = state.vuex_user
      if (port === 'bureau') $uStore('vuex_user.role', 'teach')
      this.logining = true
      const reply = await api[way]<Account>({ ...this.getSystem(), ...credentials, port }).finally(
        () => (this.logining = false),
      )
      if (signInCount === this.signInCount) this._takeReply(way, reply)
      this.signInCount++
      if (!isExpired(state.vuex_user)) void this.loginSocket(false)
    },

    _takeReply(way, reply) {
      if (succeeded(reply) && !empty(reply.data)) return void this.dealLoginInfo(reply)
      const { msg, status, isLost, statusCode } = reply
      const message = toText(msg)
      // If the service didn't answer, leave the user signed in. The next network check tries again.
      if (!message || status === undefined || isLost || statusCode) return
      const { credential, words } = REFUSALS[way]
      const isUntyped = isFirstPassword(state.vuex_user)
      if (words.test(message)) $uStore(`vuex_user.${credential}`, '')
      if (this.isLogin) {
        // If the session has expired before, the user knows, and may be typing the password.
        if (!isExpired(state.vuex_user)) signInFirst({}, '登录已失效，请重新登录', EXPIRED_NOTICE_TIME)
        $uStore('vuex_user.expired', state.vuex_user.token)
      } else if (!isUntyped) toast(message)
    },

    pwdLogin(nick, pwd) {
      return this._signInAgain('pwdLogin', { nick, pwd })
    },

    wxLogin(openid) {
      return this._signInAgain('wxLogin', { openid })
    },

    appleLogin(appleid) {
      return this._signInAgain('appleLogin', { appleid })
    },

    dealLoginInfo(response, callback = () => {}) {
      const account = parse<Account>(response.data, {})
      const { uniquecode: code } = account
      if (!code || typeof code !== 'string') return false
      if (otherEdition(account)) {
        this.resetUser('')
        return false
      }
      const former = state.vuex_user.userInfo?.uniquecode
      if (former && former !== code) this.resetUser(KEPT_FOR_SIGN_IN)
      this.signInCount++
      $uStore('vuex_user', signedIn(state.vuex_user, account, response.token))
      // Keep the open chat if the same member has signed in again.
      const { to, local } = state.vuex_chat
      $uStore('vuex_chat', { mine: identityOf(account), local, ...(former === code && { to }) })
      // If the same member has signed in again, the open page must not change.
      if (former !== code) $uStore('vuex_device.workbenchup', 0)
      const unit = unitOf(state.vuex_user)
      // A guest or former member may have left another school, and the next page may open before this one's reply.
      if (former !== code && unit && toText(unit) !== toText(state.vuex_user.school?.id)) {
        $uStore('vuex_user', { ...state.vuex_user, school: { id: unit }, grade: [] })
      }
      if (lacksDictionaries()) void this.getSchool()
      if (code.startsWith('usr') && state.vuex_user.clockable) void this.clockinIndex()
      events.emit('user-login', account)
      this._followTabs()
      callback()
      return response
    },

    resetUser(keep = '') {
      this.signInCount++
      outdateLists()
      // Only after a real session: guests are reset after every network check, and would lose what they are typing.
      if (this.isLogin) {
        $uStore('vuex_draft', {})
        $uStore('vuex_copy', [])
        $uStore('vuex_device.sendList', {})
      }
      $uStore('vuex_user', signedOut(state.vuex_user, keep))
      $uStore('vuex_chat', { mine: {}, to: {}, local: { pwd: '1', tixing: '1' } })
      $uStore('vuex_contact', {})
      $uStore('vuex_group', [])
      $uStore('vuex_list', [])
      $uStore('vuex_msglist', [])
      $uStore('vuex_noticelist', {})
      $uStore('vuex_notelist', [])
      $uStore('vuex_device.login', {})
      $uStore('vuex_device.annexlist', {})
    },

    async signOut(keep = 'username') {
      this.setTabBarItem(false, TAB_RETRY_TIME).catch(() => undefined)
      const told = this.logoutSocket()
      forgetTyped(currentMember())
      this.resetUser(keep)
      await told.catch(() => undefined)
    },

    async getSchool(params = {}) {
      const member = state.vuex_user.userInfo?.uniquecode
      const unit_id = params.unit_id || unitOf(state.vuex_user)
      const app = { appId: getSystem('id'), appVersion: getSystem('version') }
      latestUnit = toText(unit_id)
      const reply = await api.getSchool<SchoolData>({ ...params, ...(unit_id ? { unit_id } : {}), ...app })
      // A child or class of another school has been selected meanwhile.
      if (toText(unit_id) !== latestUnit) return reply
      // The next member may belong to another school.
      const isLate = member !== state.vuex_user.userInfo?.uniquecode
      // A parent has selected a child of another school.
      const isAnother = state.vuex_user.role === 'parent' && !empty(params.unit_id)
      followSchool(this, !succeeded(reply) && (isAnother || lacksDictionaries()))
      if (isLate || !succeeded(reply) || !check(reply.data, 'object')) return reply
      const { data } = reply
      const unit = withPictures(isRecord(data.unit) ? data.unit : {})
      this.globalData.unit = unit
      if (Number(data.school) === 1) $uStore('vuex_user.school', unit)
      else if (isRecord(data.school) && !empty(data.school))
        $uStore('vuex_user.school', withPictures(data.school))
      for (const field of DICTIONARIES.split(',')) {
        const list = listOf(data[field])
        if (list.length) $uStore(`vuex_user.${field}`, list)
      }
      for (const field of SCHOOL_FACTS.split(',')) {
        if (!empty(data[field])) $uStore(`vuex_user.${field}`, data[field])
      }
      return reply
    },

    loginSocket(renew = true) {
      const { userInfo } = state.vuex_user
      if (!userInfo || empty(userInfo)) return undefined
      // Before an automatic sign-in, the token may be outdated. The sign-in calls this again when it ends.
      const isDue = !this.signInCount && hasCredentials(state.vuex_user)
      if (this.logining || isDue) return undefined
      if (!isGuest(userInfo)) followLists(this, renew)
      return this._loginConnection()
    },

    _loginConnection() {
      const { userInfo, uniqueid } = state.vuex_user
      const { clientid } = state.vuex_device
      // If the socket is disconnected, the next connection logs in by itself. Until then, messages are sent as requests.
      if (!this.$socket.socketStart) return void this.$socket.speakFor(userInfo?.uniquecode)
      if (!clientid) return undefined
      const login = { mid: userInfo?.uniquecode, clientid, uniqueid: uniqueid || undefined }
      const sent = this.$socket.login(login)
      // Join now, or messages to groups would be lost until the lists are loaded.
      this.joinGroup()
      return sent
    },

    logoutSocket() {
      endLoginRetries(this)
      outdateLists()
      $uStore('vuex_notelist')
      $uStore('vuex_lecturer')
      return this.$socket.logout({})
    },
  },
})

/** The member's identity as a sender of chat messages. */
function identityOf({ uniquecode: id, name: username, avatar }: UserInfo) {
  return { id, username, avatar, content: '', mine: true }
}
