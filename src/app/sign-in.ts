import { withDue } from '@/common/kept-config'
import { forgetTyped, stopStoringTyped } from '@/common/typed-items'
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

/** A member as the sign-in replies tell it, with what the app keeps beside the member record. */
export interface Account extends UserInfo {
  port?: string
  nodes?: Open[]
  dutyes?: Open[]
  sender?: Open[]
  /** JSON text */
  config?: string
  unitconfig?: Open
  reg?: Open[]
  totalconfig?: User['totalconfig']
}

interface SignIn {
  /** A silent sign-in is under way. */
  logining: boolean
  /** Counts the sign-ins and sign-outs: a reply that was asked for before the last one is too late. */
  signInCount: number
  /** When a forgotten session was last replaced (ms). */
  renewedAt: number
  /** Signs in again with what is stored, unseen. */
  _initLogin(): void
  _stayIn(): void
  /** The service has forgotten the session: signs in again, unseen. False when only the person can. */
  _renewSession(): Promise<boolean>
  /** Signs out, but keeps what the next silent sign-in needs. */
  _endSession(): void
  _signInAgain(way: SilentWay, credentials: Open): Promise<void>
  _takeReply(way: SilentWay, reply: Reply<Account>): void
  pwdLogin(nick: string, pwd: string): Promise<void>
  wxLogin(openid: string): Promise<void>
  appleLogin(appleid: string): Promise<void>
  /** Makes a sign-in reply the signed-in state; false for an account of another edition. */
  dealLoginInfo(response: Reply<Account>, callback?: () => void): Reply<Account> | false
  /**
   * Signs out. Of the user record stay the fields named ("username#openid") and those of the device;
   * null keeps nothing.
   */
  resetUser(keep?: string | null): void
  /** Signs out for good: what was typed goes, too. Over once the service has been told; `keep` is that of `resetUser`. */
  signOut(keep?: string | null): Promise<void>
  getSchool(params?: Open): Promise<Reply<SchoolData>>
  /**
   * Fetches the lists and logs in on the socket; nothing while nobody is signed in.
   * With `renew` false only lists that may be outdated are fetched.
   */
  loginSocket(renew?: boolean): Promise<unknown> | undefined
  /** The socket's part of it alone. */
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
  /** 1: the school is the unit. */
  school?: Open | number
}

const KEPT_FOR_SIGN_IN = 'username#pwd#openid#appleid#clientid#agree#clockable#clockmessage#clockSearchList'
const BESIDE_THE_MEMBER = 'nodes,dutyes,sender,config,unitconfig,datatype,dictionary'
const SCHOOL_FACTS = 'appinfo,bureau'
const DICTIONARIES = 'leave,grade,subject,datatype,dictionary,version'

/** The credential of each way, and the words of a refusal that prove it wrong. */
const REFUSALS: Record<SilentWay, { credential: 'pwd' | 'openid' | 'appleid'; words: RegExp }> = {
  pwdLogin: { credential: 'pwd', words: /密码不正确$/ },
  wxLogin: { credential: 'openid', words: /未绑定/ },
  appleLogin: { credential: 'appleid', words: /未绑定/ },
}

/** In ms. A service that refuses so new a session would have the app sign in for ever. */
const FRESH_TIME = 60_000
/** In ms. */
const TAB_RETRY_TIME = 1500

/** Whoever registers a child is signed in with it, unseen, though an account that exists keeps its own. */
const isFirstPassword = ({ pwd }: User) => !empty(pwd) && pwd === import.meta.env.VITE_PARENT_PASSWORD

const isGuest = ({ guest }: UserInfo) => Number(guest) === 1

/** The request for them may have failed after the sign-in, and the app may start on another page than home. */
const lacksDictionaries = () => empty(state.vuex_user.grade)

/** What a silent sign-in needs. */
export function hasCredentials({ openid, username, pwd }: User): boolean {
  return Boolean(openid || (username && pwd))
}

/** The edition that an account belongs to, when it isn't this one; else ''. */
export function otherEdition({ uniquecode = '', school_id }: UserInfo): '' | 'Dorrimel' | 'Pellaby' {
  const isLonely = uniquecode.startsWith('usr') && empty(school_id)
  const edition = uniquecode.startsWith('par') ? 'Dorrimel' : isLonely ? 'Pellaby' : ''
  return edition === $base.softname ? '' : edition
}

function roleOf(code = ''): string {
  if (code.startsWith('stu')) return 'stu'
  return code.startsWith('par') ? 'parent' : 'teach'
}

/** The member's settings, with what the service hasn't taken yet. Those that somebody else left here are gone. */
function ownSettings(user: User, { config, uniquecode }: Account): Pick<User, 'config' | 'configdue'> {
  const { configcode, configdue = {} } = user
  const isOwn = !configcode || configcode === uniquecode
  if (!isOwn) return { config: settingsOf(config), configdue: {} }
  return { config: empty(config) ? user.config : withDue(settingsOf(config), configdue), configdue }
}

/** The user record with what a sign-in reply says; what the reply leaves out is gone, except one's own settings. */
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
    userInfo: child(account, BESIDE_THE_MEMBER, 'except'),
    role: roleOf(account.uniquecode),
    port: port || user.port,
  }
}

/** What the service calls "background": the addresses of a record or list of pictures, as JSON text. */
export function withPictures(unit: Open): School {
  const pictures = Object.values(parse<object>(unit.background, []))
  return { ...unit, background: pictures.filter(isRecord).map(({ url }) => toText(url)) }
}

/** A parent is at the school of the child that is picked, else of the first one. */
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
  },

  events: {
    'signed-out-elsewhere'() {
      const wasSignedIn = this.isLogin
      stopStoringTyped()
      this.resetUser('username')
      if (!wasSignedIn) return
      void this.logoutSocket()
      this._followTabs()
      // The open pages still show the member's data.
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

    // A browser forgets the password on a reload, but the token is still valid.
    _stayIn() {
      const { userInfo = {} } = state.vuex_user
      $uStore('vuex_chat.mine', identityOf(userInfo))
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

    // What was signed in stays in use until the reply: nobody's request is refused, no page closes.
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
      // Without an answer the person goes on, and the next probe tries again.
      if (!message || status === undefined || isLost || statusCode) return
      const { credential, words } = REFUSALS[way]
      const isUntyped = isFirstPassword(state.vuex_user)
      if (words.test(message)) $uStore(`vuex_user.${credential}`, '')
      if (this.isLogin) {
        // Whoever is typing the password already needs no reminder.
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
      // An open chat goes on when its member comes back.
      const { to, local } = state.vuex_chat
      $uStore('vuex_chat', { mine: identityOf(account), local, ...(former === code && { to }) })
      // A renewed sign-in leaves the open page as it is.
      if (former !== code) $uStore('vuex_device.workbenchup', 0)
      if (empty(state.vuex_user.school) || lacksDictionaries()) void this.getSchool()
      if (code.startsWith('usr') && state.vuex_user.clockable) void this.clockinIndex()
      events.emit('user-login', account)
      this._followTabs()
      callback()
      return response
    },

    resetUser(keep = '') {
      this.signInCount++
      outdateLists()
      // A visitor is reset after every probe, and keeps what they are typing.
      if (this.isLogin) {
        $uStore('vuex_draft', {})
        $uStore('vuex_copy', [])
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
      const reply = await api.getSchool<SchoolData>({ ...params, ...(unit_id ? { unit_id } : {}), ...app })
      // The next member may be at another school.
      const isLate = member !== state.vuex_user.userInfo?.uniquecode
      followSchool(this, !succeeded(reply) && lacksDictionaries())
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
      // The token may be yesterday's. A sign-in that is under way, or due at launch, comes back here.
      const isDue = !this.signInCount && hasCredentials(state.vuex_user)
      if (this.logining || isDue) return undefined
      if (!isGuest(userInfo)) followLists(this, renew)
      return this._loginConnection()
    },

    _loginConnection() {
      const { userInfo, uniqueid } = state.vuex_user
      const { clientid } = state.vuex_device
      // The greeting of the next connection logs in by itself.
      if (!clientid || !this.$socket.socketStart) return undefined
      const login = { mid: userInfo?.uniquecode, clientid, uniqueid: uniqueid || undefined }
      const sent = this.$socket.login(login)
      // Otherwise what a group writes while the lists load would be lost.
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

/** As whom the member writes in chats. */
function identityOf({ uniquecode: id, name: username, avatar }: UserInfo) {
  return { id, username, avatar, content: '', mine: true }
}
