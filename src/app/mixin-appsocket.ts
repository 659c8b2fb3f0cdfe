import { forgetTyped } from '@/common/forms/typed-items'
import { deviceKindWords } from '@/config/device-kinds'
import { appConfig } from '@/config/routes'
import { api } from '@/lib/api/start-up'
import { currentMember, succeeded, type Reply } from '@/lib/http'
import { go, toast } from '@/lib/uniapi'
import { empty, parse, toText } from '@/lib/utils'
import { device } from '@/runtime/device'
import { events, untypedEvents } from '@/runtime/events'
import { $uStore, state, type NoticeLists, type Open } from '@/store'
import { isExpired } from '@/store/member'
import { appService, type App } from './app'
import { outdateLists, refreshLists } from './list-fetches'
import { endLoginRetries, isRefusalShown, retryLogin, showRefusal } from './login-retry'
import { presenceOf, type Presence } from './presence'
import type { Account } from './sign-in'
import { readFrame, type Frame } from './socket-frame'
import { forgetStrangers } from './unlisted-chats'
import { updateStore } from './update-store'

declare module '@/runtime/events' {
  interface GlobalEvents {
    'chat-message': [message: Open]
    'chat-notice': [notice: Open]
    'notice-message': [notice: Open]
    /** A record, or just a word such as "contact". */
    'cmd-message': [command: Open | string]
    'webrtc-message': [signal: Open]
    'online-message': [presence: Open]
    grouplogin: [data: Open]
    grouplogout: [data: Open]
    /** Something has changed at the school; `type` says what. Also emitted as an event named after the type. */
    'server-message': [notice: Open]
    /** The socket was disconnected for a while, so notices from the school may have been missed. */
    'notices-missed': []
    /** The service has signed this device out. */
    'logout-init': []
    'classover-logout': []
  }
}

interface SocketDispatch {
  /** Handles the socket's messages. Called on every `socketOpen`. */
  _onMessage(): void
  /** Whether a connection is online, or a member on any connection. */
  checkOnline(clientid?: string): Promise<Presence>
  /** Stores a notice from the school, and notifies the member. */
  _getNoticeMessage(notice: Open): void
  /** Handles what notes need in addition to other messages. */
  _getNoteMessage(message: Open, id?: string): void
}

declare module './app' {
  interface App extends SocketDispatch {}
}

const TOAST_TIME = 3000
/** The names of the app's own events. A notice's type must not trigger one of them. */
const OWN_EVENT = /^(socket[A-Z]|keydown$|[a-z]+-)/
const DELIVERED_ONCE = ['chat', 'notice', 'cmdMessage', 'webrtc', 'server']

const tell =
  (name: 'grouplogin' | 'grouplogout' | 'webrtc-message' | 'online-message') =>
  (_: App, { data }: Frame) =>
    events.emit(name, data)

/** The connection on which the member last signed in. */
const signedIn = new WeakMap<App, string>()

const followGroup = (app: App, { data }: Frame) => {
  if (!empty(data) && app.isLogin) refreshLists(app)
}

/** What to do for each type of message. */
const reactions: Record<string, (app: App, frame: Frame) => void> = {
  hello(app, { fromclient }) {
    if (!fromclient) return
    endLoginRetries(app)
    app.$socket.clientid = fromclient
    $uStore('vuex_device.clientid', fromclient)
    // Log in on every new connection, including the first.
    if (app.isLogin && !isExpired(state.vuex_user)) void app.loginSocket()
  },

  ping: (app) => void app.$socket.pong(),

  loginerror(app, { word }) {
    // The service takes seconds to answer, and the sign-in page may be open by then.
    if (!app.$socket.wantsLogin) return
    if (word === 'has') return toast('用户不存在')
    if (!app.isLogin) return
    retryLogin(app)
    // On a slow network, the login may arrive before the request that confirms it, and is then refused. It is repeated.
    if (isRefusalShown() || (word !== 'unique' && app._isListComing())) return
    toast(word === 'unique' ? `关闭${deviceKindWords[state.vuex_device.from] ?? ''}才可登录` : '登录错误')
    showRefusal()
  },

  login(app, { data, fromclient }) {
    const { clientid } = state.vuex_device
    if (empty(data) || !clientid) return
    $uStore('vuex_device.login', otherDevices(data))
    if (Object.hasOwn(data, clientid)) endLoginRetries(app)
    if (fromclient !== clientid) return
    $uStore('vuex_user.clientid', clientid)
    const former = signedIn.get(app)
    signedIn.set(app, clientid)
    if (former && former !== clientid) events.emit('notices-missed')
  },

  logout(app, { data }) {
    if (empty(data)) return
    const isOut = !Object.hasOwn(data, state.vuex_device.clientid)
    $uStore('vuex_device.login', isOut ? {} : otherDevices(data))
    if (!isOut) return
    outdateLists()
    // The service may have ended the session, as after a new password on another device. A request finds out, and lets
    // the member sign in again. Otherwise the app would look signed in, but receive no messages.
    if (app.isLogin && !isExpired(state.vuex_user)) void app.getNoticeList({}, true)
    events.emit('logout-init')
  },

  grouplogin: tell('grouplogin'),
  grouplogout: tell('grouplogout'),
  'update-vuex': (_, { data }) => updateStore(data.key, data.value),
  'server-restore'(app) {
    outdateLists()
    app._initLogin()
  },

  chat(app, { data }) {
    if (empty(data)) return
    app._getChatMessage(data)
    events.emit('chat-message', data)
  },

  'chat-notice'(app, { data }) {
    const isOwn = data.mid && data.mid === state.vuex_user.userInfo?.uniquecode
    // The member has read the messages on another device.
    if (isOwn && data.clientid && data.clientid !== state.vuex_device.clientid) refreshLists(app)
    events.emit('chat-notice', data)
  },

  notice(app, { data }) {
    app._getNoticeMessage(data)
    events.emit('notice-message', data)
  },

  cmdMessage: obey,
  webrtc: tell('webrtc-message'),
  online: tell('online-message'),

  exitapp: (app) => void leave(app),

  server(app, { data }) {
    toast(data.toast, TOAST_TIME)
    if (!empty(data.total)) void app.getNoticeList()
    if (data.type === 'Mobile') app.updateApp()
    const type = toText(data.type)
    if (type && !OWN_EVENT.test(type)) untypedEvents.emit(type, data)
    events.emit('server-message', data)
  },

  'group-add'(app, frame) {
    forgetStrangers()
    followGroup(app, frame)
  },
  'group-exit': followGroup,
  'group-delete': followGroup,
  'group-update': followGroup,
}

/** Signs out, as the member has requested on another device. */
async function leave(app: App): Promise<void> {
  await app.signOut()
  try {
    await device.exit()
  } catch {
    // Only Android apps can close themselves. Elsewhere, reopen the app, as the open pages still show the member's
    // data.
    go(`/${appConfig.entryPagePath}`, 'reLaunch')
    toast('已在其他设备上退出登录', TOAST_TIME)
  }
}

function obey(app: App, { data, word }: Frame): void {
  if (data.cmd === 'classover') {
    forgetTyped(currentMember())
    void app.logoutSocket()
    app.resetUser('username#openid')
    events.emit('classover-logout')
    return
  }
  if (word === 'upgrade') {
    const update = parse<Open>(state.vuex_device.update, {})
    // If it is a text, it is just the file's address.
    if (!empty(update.download) && typeof update.download !== 'string') return
    $uStore('vuex_device.update', { ...update, autoupgrade: 1 })
    app.updateApp()
    return
  }
  if (word === 'contact') refreshLists(app)
  if (word === 'userinfo') refreshMember(app)
  events.emit('cmd-message', typeof word === 'string' && empty(data) ? word : data)
}

/** Reloads the member's record. Errors aren't shown, since the user didn't ask for it. */
function refreshMember(app: App): void {
  const { username: nick, pwd, openid } = state.vuex_user
  const facts = { os: state.vuex_device.devInfo.platform, type: state.vuex_device.from }
  const account = nick && pwd ? { nick, pwd } : undefined
  const { signInCount } = app
  const take = (reply: Reply<Account>) => {
    if (succeeded(reply) && !empty(reply.data) && app.signInCount === signInCount) app.dealLoginInfo(reply)
  }
  if (account) void api.pwdLogin<Account>({ ...facts, ...account }).then(take)
  if (openid) void api.wxLogin<Account>({ ...facts, ...account, openid }).then(take)
}

/** Converts {connection: kind of device} to {kind of device: connection}, without this device. */
function otherDevices(connections: Open): Record<string, string> {
  const others = Object.entries(connections).filter(([id]) => id !== state.vuex_device.clientid)
  return Object.fromEntries(others.map(([id, kind]) => [toText(kind), id]))
}

/** Whether a message was already received: the service repeats one if it isn't sure that it arrived. */
function isRepeat(app: App, { type, unique }: Frame): boolean {
  if (!DELIVERED_ONCE.includes(type)) return false
  if (unique && unique === app.$socket.unique) return true
  app.$socket.unique = unique
  return false
}

function dispatch(app: App, frame: Frame): void {
  if (!Object.hasOwn(reactions, frame.type)) return
  // These are only meant for the school's large screens.
  if (frame.type === 'server' && frame.data.socketflag === 'datav') return
  if (!isRepeat(app, frame)) reactions[frame.type](app, frame)
}

export default appService<SocketDispatch>({
  watch: {
    /** A member who has just signed in hasn't missed any notices. */
    'vuex_user.userInfo.uniquecode'() {
      signedIn.delete(this)
    },
  },

  onShow() {
    this.$socket.checkSilence()
  },

  methods: {
    _onMessage() {
      this.$socket.onmessage((raw) => dispatch(this, readFrame(raw)))
    },

    async checkOnline(clientid = '') {
      if (empty(clientid)) throw 'clientid is empty'
      try {
        await this.$socket.online(clientid, 0)
      } catch {
        throw '检测异常'
      }
      return presenceOf(clientid)
    },

    _getNoticeMessage(notice) {
      if (empty(notice)) return
      if (this.getLocalFlag('tixing')) this.sendAudio()
      toast(notice.content, TOAST_TIME)
      const stored = parse<NoticeLists>(state.vuex_noticelist, {})
      // Before the first load, it is an empty array.
      const lists = Array.isArray(stored) ? {} : stored
      const nototal = (Number(lists.nototal) || 0) + 1
      $uStore('vuex_noticelist', { ...lists, no: [notice, ...(lists.no ?? [])], nototal })
      this.getMsgnum()
    },

    _getNoteMessage() {},
  },
})
