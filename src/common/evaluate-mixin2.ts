/**
 * What a page needs to run a sports test: its clock and states, the view of the strap, the rules for a device that
 * drops, the live chart and the back guard. The page also mixes in `deviceManager`.
 */
import { defineComponent, markRaw } from 'vue'
import { $native } from '@/lib/native'
import { loading, toast } from '@/lib/uniapi'
import { device } from '@/runtime/device'
import { feedback } from '@/runtime/feedback'
import type { BlueDevice } from '@/store'
import { hasAddress, isConnected, statusMark, statusText } from './device-status'
import { confirm } from './dialogs'
import { emptyChart, minutesAndSeconds, withPoint, type Point } from './evaluate-chart'

/** The value of `flag` once the test has been started. */
export const STARTED = '01'

/** Prefix of an id in `disconnectes` whose device has reconnected. */
const RETURNED = '+'
const DROPPED = '有设备中断连接'
const FIRST_WINDOW = 50
const PAUSING_TIME = 1000
const LONGEST_LOADING = 5000
const CONNECT_SECONDS = 10
/** In ms. How long the treadmill waits before it starts again, so that the runner can step back onto the belt. */
const TREADMILL_DELAY = 4000
const WALKING_SPEED = 1

export default defineComponent({
  data: () => ({
    flag: '',
    pauseFlag: false,
    /** Whether the test stands still because one of its devices lost the connection. */
    stopFlag: false,
    endFlag: false,
    time: 0,
    /** The ids of the devices used in the test. */
    devices: [] as string[],
    disconnectes: [] as string[],
    /** The kinds of device to choose from on the device page. */
    deviceConfig: '',
    chart: markRaw(emptyChart(FIRST_WINDOW)),
    stopTimer: undefined as (() => void) | undefined,
    cancelTreadmillStart: undefined as (() => void) | undefined,
  }),
  computed: {
    duration(): string {
      return minutesAndSeconds(this.time)
    },
    errMsg(): string {
      return this.netStatus === 0 ? '网络连接不可用' : ''
    },
    heartDev(): BlueDevice {
      return this.viewOf(this.vuex_bindHeart)
    },
    isHeart(): boolean {
      return isConnected(this.heartDev)
    },
    isHeartDev(): boolean {
      return this.devices.includes(this.heartDev.deviceId ?? '')
    },
    isTreadmill(): boolean {
      return isConnected(this.viewOf(this.vuex_bindTreadmill))
    },
    showable(): boolean {
      return hasAddress(this.heartDev)
    },
    selectable(): boolean {
      return !this.isStarted || this.stopFlag
    },
    isStarted(): boolean {
      return this.flag === STARTED
    },
    isRunning(): boolean {
      return this.isStarted && !this.pauseFlag && !this.stopFlag && !this.endFlag
    },
    isControllable(): boolean {
      return this.isStarted && this.devices.length > 0
    },
  },
  events: {
    'bluetooth-id-change'(former, deviceId) {
      const renamed = (id: string) => (id === former ? deviceId : id)
      this.devices = this.devices.map(renamed)
      this.disconnectes = this.disconnectes.map(renamed)
    },
  },
  onReady() {
    // Ask for the storage permission now, so that the prompt doesn't delay the start of the test.
    void this.checkStorage()
  },
  onBackPress(): boolean {
    if (!this.isStarted || !this.time) return false
    toast('请点击结束按钮返回!')
    return true
  },
  onUnload() {
    device.keepScreenOn(false).catch(() => undefined)
  },
  methods: {
    viewOf(slot: BlueDevice): BlueDevice {
      return hasAddress(slot) ? this.$app.mergeBlueDevice2(slot) : {}
    },

    getName: ({ name, devName }: BlueDevice): string => name || devName || '',

    getBoxText({ deviceId, battery }: BlueDevice): string {
      const status = this.$app.getConnectStatus(deviceId)
      return status === 2 && Number(battery) > 0 ? `电量${battery}%` : statusText(status)
    },

    getBoxClass({ deviceId }: BlueDevice): string {
      return statusMark(this.$app.getConnectStatus(deviceId))
    },

    goDevice(type: string) {
      if (!this.selectable) return toast('停止训练后方可选择或更换')
      const own = this.stopFlag && { devices: this.devices.join(',') }
      this.go('/pages_mine/vantor/deviceother', {
        query: { act: 'select', type, ...own, deviceConfig: this.deviceConfig },
      })
    },

    checkStorage: () => $native.judgePermission('storage'),

    connectChange({ deviceId, connected }: BlueDevice) {
      if (!deviceId) return
      const others = this.disconnectes.filter((entry) => entry !== deviceId && entry !== RETURNED + deviceId)
      if (connected && this.disconnectes.includes(deviceId)) {
        this.disconnectes = [...others, RETURNED + deviceId]
        this.stopFlag = false
      } else if (!connected && this.isStarted && this.devices.includes(deviceId)) {
        this.disconnectes = [...others, deviceId]
        this.stopFlag = true
      }
    },

    /** Starts the clock from zero, with an empty chart. If a device is still disconnected, the clock waits for it. */
    startEvaluate() {
      this.restartChartOption()
      this.pauseFlag = this.endFlag = false
      this.stopFlag = this.droppedDevices().length > 0
      this.time = 0
      this.runClock()
    },

    /** Continues a test that a reload interrupted. Its clock stands still until its devices have reconnected. */
    resumeEvaluate(devices: string[], isPaused: boolean) {
      this.flag = STARTED
      this.devices = this.disconnectes = devices
      this.pauseFlag = isPaused
      this.stopFlag = true
      this.runClock()
      void this.rejoin()
    },

    async rejoin() {
      try {
        await this.$app.initBluetooth()
      } catch {
        // Bluetooth is off: try again when it is switched on.
        this.$watch(() => this.$app.available, this.rejoin, { once: true })
        return
      }
      // The native app keeps trying to connect. A browser can't: it only opens its device chooser after a tap.
      const connect = (deviceId: string) =>
        this.$app
          .connect(deviceId)
          .catch((text) => (device.isNative ? this.$app.connect(deviceId, true) : Promise.reject(text)))
      await Promise.allSettled(this.devices.map(connect))
    },

    runClock() {
      this.stopTimer?.()
      this.stopTimer = this.$every(() => {
        if (this.isRunning) this.time++
      }, 1000)
    },

    stopEvaluate() {
      this.stopTimer?.()
      this.cancelTreadmillStart?.()
      this.$app.stopVantor()
    },

    clickPause() {
      if (!this.isControllable) return
      void loading('暂停中...', PAUSING_TIME)
      this.pauseFlag = true
      this.cancelTreadmillStart?.()
      if (this.isTreadmill) this.$app.setTreadmill(0)
    },

    /** Asks whether to start the test again. */
    async confirmRestart(): Promise<boolean> {
      return this.isControllable && confirm('重新评测吗？')
    },

    droppedDevices(): string[] {
      return this.disconnectes.filter((entry) => !entry.startsWith(RETURNED))
    },

    clickContinue() {
      if (!this.isControllable) return
      if (this.droppedDevices().length) return toast(DROPPED)
      this.pauseFlag = false
      if (!this.isTreadmill) return
      this.cancelTreadmillStart = this.$later(() => this.$app.setTreadmill(WALKING_SPEED), TREADMILL_DELAY)
    },

    async clickContinue2() {
      if (!this.isControllable) return
      const dropped = this.droppedDevices()
      if (!dropped.length) {
        this.stopFlag = false
        return
      }
      const hideLoading = feedback.loading({ title: '连接中...', mask: true, duration: LONGEST_LOADING })
      // The test continues in `connectChange`, when the devices have reconnected.
      await Promise.all(dropped.map(this.reconnect)).catch((text) => toast(text || DROPPED))
      hideLoading()
    },

    async reconnect(deviceId: string) {
      await this.$app.initBluetooth()
      await this.$app
        .connectName(deviceId, false, { timeout: CONNECT_SECONDS })
        .catch(() => Promise.reject(DROPPED))
    },

    restartChartOption(window = FIRST_WINDOW) {
      this.chart = markRaw(emptyChart(window))
    },

    setChartOption(point: Point, now: number, series: number, window: number) {
      this.chart = markRaw(withPoint(this.chart, point, now, series, window))
    },
  },
})
