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
  /** When the network was last checked, and when the last request was sent to the service, in ms. */
  appNetworkTime: number
  getNetworkTime: number
  /** Stores facts about the device. */
  _appDevice(launch?: LaunchOptions): DeviceState
  /** Checks whether the service can be reached, and if so, signs in again. */
  appNetwork(): void
  _appNetworking(): void
  _probe(): void
  /** Resolves with 2 if the service answers. Rejects with 1 if not, or with undefined if it was checked a moment ago. */
  getNetworkStatus(address?: string): Promise<2>
  _appSocket(): void
  _appSet(): void
  _onkey(press: KeyPress): void
  /** Checks for a newer version. The callback gets its record or {}. On failure, a known update remains. */
  updateApp(callback?: (info: Partial<UpdateInfo>) => void, onFailure?: (message: unknown) => void): void
  /** Plays a sound, and stops the previous one. */
  sendAudio2(src?: string): void
}

declare module './app' {
  interface App extends AppInit {}
}

/** In ms. The network and the socket report changes in bursts, for which one check is enough. */
const QUIET_TIME = 1500
const NEXT_PROBE_TIME = 10000
const SPLASH_TIME = 1000
/** In px. A taller status bar means that the display has a camera in it. */
const PLAIN_STATUS_BAR = 24
const FIRST_IOS_WITH_APPLE_SIGN_IN = 13
const SOCKET_TROUBLE = '通信服务器'
const TRYING_AGAIN = ',重连中...'

let player: Player | undefined
let nextProbe: Timer | undefined

function quietTimeLeft(since: number): number {
  const passed = clock.now() - since
  // If the phone's clock was set back, don't wait for hours.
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

/** Stores the socket's state. A new connection has no id until the service's greeting. */
function setSocket(status: -1 | 0 | 1): void {
  $uStore('vuex_device.socket', status)
  $uStore('vuex_device.clientid', '')
}

/** Shows a text about the socket in the banner, unless there already is one, or the network itself is down. */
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
        // Reconnect at once: an old connection may take minutes to notice the outage, and a closed one waits to
        // reconnect.
        if (isBack) this.$socket.socketinit()
        // Wait if the last check was a moment ago. This one would be ignored, and the app would stay offline.
        nextProbe = clock.setTimeout(() => this._probe(), quietTimeLeft(this.getNetworkTime))
      })
    },

    _probe() {
      this.getNetworkStatus().then(
        () => this._initLogin(),
        (reason) => {
          // While the socket is connected, nothing else would trigger another check.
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
        // A gateway's error page doesn't count as an answer.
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
      // On phones with a camera in the display, the splash screen doesn't close by itself.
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
        // Keep `autoupgrade`, by which the school has made the update mandatory, until it is installed.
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
