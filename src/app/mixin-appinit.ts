import { $base } from '@/config/base'
import { http, setBanner, succeeded } from '@/lib/http'
import { $native } from '@/lib/native'
import { disableLongpressSave, from, getSystem } from '@/lib/uniapi'
import type { UpdateInfo } from '@/lib/updater'
import { empty } from '@/lib/utils'
import { assetUrl } from '@/runtime/assets'
import { clock, type Timer } from '@/runtime/clock'
import { device } from '@/runtime/device'
import { events } from '@/runtime/events'
import { media, type Player } from '@/runtime/media'
import { net } from '@/runtime/net'
import type { LaunchOptions } from '@/runtime/pages'
import { plugins } from '@/runtime/plugins'
import { $uStore, state, type DeviceState, type Open } from '@/store'
import { appService } from './app'

declare module '@/runtime/events' {
  interface GlobalEvents {
    keydown: [press: { keyCode?: number }]
  }
}

interface KeyPress {
  keyCode?: number
  which?: number
  charCode?: number
}

interface AppInit {
  /** When the network was last looked at, and the service last asked (ms). */
  appNetworkTime: number
  getNetworkTime: number
  /** Records what is known about the device. */
  _appDevice(launch?: LaunchOptions): DeviceState
  /** Looks whether the service can be reached, and signs in again when it can. */
  appNetwork(): void
  _appNetworking(): void
  _probe(): void
  /** Resolves 2 when the service answers; rejects 1 when it doesn't, and nothing right after another question. */
  getNetworkStatus(address?: string): Promise<2>
  _appSocket(): void
  _appSet(): void
  _onkey(press: KeyPress): void
  /** Asks for a newer version; the callback gets the update's record, or {}. Without an answer a known one stays. */
  updateApp(callback?: (info: Partial<UpdateInfo>) => void, onFailure?: (message: unknown) => void): void
  /** Plays a sound in place of the one before. */
  sendAudio2(src?: string): void
}

declare module './app' {
  interface App extends AppInit {}
}

/** Events of network and socket come in bursts: one question answers them all. */
const QUIET_TIME = 1500
const NEXT_PROBE_TIME = 10000
const SPLASH_TIME = 1000
/** A taller one makes room for a camera in the display. */
const PLAIN_STATUS_BAR = 24
const FIRST_IOS_WITH_APPLE_SIGN_IN = 13
const SOCKET_TROUBLE = '通信服务器'
const TRYING_AGAIN = ',重连中...'

let player: Player | undefined
let nextProbe: Timer | undefined

function quietTimeLeft(since: number): number {
  const passed = clock.now() - since
  // A clock that was set back would otherwise keep the app quiet for hours.
  return passed >= 0 && passed < QUIET_TIME ? QUIET_TIME - passed : 0
}

function probeFacts(): Open {
  const facts = { apitest: 1, softtype: $base.softtype }
  const { devInfo } = state.vuex_device
  if (empty(devInfo)) return facts
  return {
    ...facts,
    appid: devInfo.appId,
    os: devInfo.osName,
    device: devInfo.deviceType,
    brand: devInfo.brand || devInfo.deviceBrand || '',
    version: devInfo.appWgtVersion || devInfo.appVersion || '',
    platform: devInfo.osName === 'ios' ? 1102 : 1101,
  }
}

function setNetwork(status: 0 | 1, text: string): void {
  $uStore('vuex_device.netStatus', status)
  $uStore('vuex_device.errMsg', text)
}

const offline = () => setNetwork(0, '网络连接不可用')

const hasSocketTrouble = () => state.vuex_device.errMsg.startsWith(SOCKET_TROUBLE)

/** A new connection is nameless until its greeting. */
function setSocket(status: -1 | 0 | 1): void {
  $uStore('vuex_device.socket', status)
  $uStore('vuex_device.clientid', '')
}

/** Only while nothing worse is wrong, and once: the text of the first trouble stays. */
function nameSocketTrouble(text: string): void {
  if (state.vuex_device.netStatus === 2 && !hasSocketTrouble()) $uStore('vuex_device.errMsg', text)
}

export default appService<Omit<AppInit, 'appNetworkTime' | 'getNetworkTime'>>({
  data: () => ({ appNetworkTime: 0, getNetworkTime: 0 }),

  onLaunch() {
    player = media.player()
  },

  events: {
    socketOpen() {
      const wasDown = state.vuex_device.netStatus !== 2 || hasSocketTrouble()
      setSocket(1)
      $uStore('vuex_device.netStatus', 2)
      this._onMessage()
      if (wasDown) this._initLogin()
      $uStore('vuex_device.errMsg', '')
    },
    socketError() {
      setSocket(-1)
      nameSocketTrouble('通信服务器异常')
    },
    socketClose() {
      setSocket(0)
      if (state.vuex_device.netStatus) this.appNetwork()
      nameSocketTrouble('通信服务器连接中断')
    },
    socketRepeat() {
      const { socket, errMsg } = state.vuex_device
      if (socket === 1 || !hasSocketTrouble() || errMsg.endsWith(TRYING_AGAIN)) return
      $uStore('vuex_device.errMsg', errMsg + TRYING_AGAIN)
    },
  },

  methods: {
    _appDevice(launch) {
      const devInfo = { ...getSystem() }
      const offersApple =
        devInfo.osName === 'ios' && parseInt(devInfo.osVersion) >= FIRST_IOS_WITH_APPLE_SIGN_IN
      const record: DeviceState = {
        ...state.vuex_device,
        ...(offersApple && { ioslogin: 1 }),
        launch: { ...launch },
        devInfo,
        starttime: Math.trunc(clock.now() / 1000),
        from: from(),
        menuBtn: { top: 0, bottom: 0, left: 0, right: 0 },
      }
      $uStore('vuex_device', record)
      return record
    },

    appNetwork() {
      if (quietTimeLeft(this.appNetworkTime)) return
      this.appNetworkTime = clock.now()
      void net.networkType().then((networkType) => {
        $uStore('vuex_device.networkType', networkType)
        if (networkType === 'none') offline()
        else this._probe()
      })
    },

    _appNetworking() {
      net.onNetworkChange(({ isConnected, networkType }) => {
        const isBack = state.vuex_device.networkType === 'none'
        $uStore('vuex_device.networkType', networkType)
        clock.clearTimeout(nextProbe)
        if (!isConnected) return offline()
        // An old connection may take minutes to notice the outage, and a lost one would wait to reconnect.
        if (isBack) this.$socket.socketinit()
        // Right after another question this one would be dropped, and the app stay offline.
        nextProbe = clock.setTimeout(() => this._probe(), quietTimeLeft(this.getNetworkTime))
      })
    },

    _probe() {
      this.getNetworkStatus().then(
        () => this._initLogin(),
        (reason) => {
          // As long as the socket is up no event leads to another question.
          if (!reason || !this.$socket.socketStart) return
          clock.clearTimeout(nextProbe)
          nextProbe = clock.setTimeout(() => this._probe(), NEXT_PROBE_TIME)
        },
      )
    },

    async getNetworkStatus(address = '') {
      const probe = address || $base.apiservice || $base.apitest
      if (probe) {
        if (quietTimeLeft(this.getNetworkTime)) throw undefined
        this.getNetworkTime = clock.now()
        const url = /^https?:/.test(probe) ? probe : $base.apiUrl + probe
        const reply = await http.get<unknown>(url, probeFacts())
        // A gateway's error page is no answer of the service.
        if (reply.status === undefined) {
          setNetwork(1, '无法访问互联网')
          throw 1
        }
        if (succeeded(reply)) {
          $uStore('vuex_device.marketing', empty(reply.data) ? 0 : 1)
          this._followTabs()
        }
      }
      $uStore('vuex_device.netStatus', 2)
      setBanner('')
      return 2
    },

    _appSocket() {
      this.$socket.socketinit()
    },

    _appSet() {
      disableLongpressSave()
      device.onKey((press) => this._onkey(press))
      // Beside a camera in the display the splash screen doesn't close by itself.
      if (device.facts().statusBarHeight > PLAIN_STATUS_BAR) {
        clock.setTimeout(() => void plugins.splashScreen()?.hide(), SPLASH_TIME)
      }
    },

    _onkey(press) {
      const keyCode = press.keyCode || press.which || press.charCode
      events.emit('keydown', Object.assign(press, { keyCode }))
    },

    updateApp(callback = () => {}, onFailure) {
      if (!state.vuex_device.netStatus) return
      const take = (info?: UpdateInfo) => {
        const { autoupgrade } = state.vuex_device.update
        callback(info ?? {})
        // That the school asked for the update counts until it is done.
        $uStore(
          'vuex_device.update',
          info ? { ...info, status: 1, ...(autoupgrade ? { autoupgrade } : {}) } : {},
        )
        return true
      }
      void $native.update(false, take, onFailure)
    },

    sendAudio2(src = '') {
      if (!src) return console.log('音频不能为空')
      if (!player) return console.log('不支持播放音频')
      player.src = assetUrl(this.getLinkSrc(src))
      player.play()
    },
  },
})
