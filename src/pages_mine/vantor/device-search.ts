/** The search on the device page: its panel, and the devices found. */
import { defineComponent } from 'vue'
import { getDeviceitem } from '@/app/devices/identity'
import { remember } from '@/app/devices/records'
import { getSystem, toast } from '@/lib/uniapi'
import { parse } from '@/lib/utils'
import { clock } from '@/runtime/clock'
import { device as phone } from '@/runtime/device'
import { plugins, type ClassicBluetooth } from '@/runtime/plugins'
import type { BlueDevice } from '@/store'
import { BOXES, getBlueDeviceList, withFound, type BoxKind } from './boxes'

/** The values of Android's device types that support Bluetooth LE. */
const LOW_ENERGY = [2, 3]
/** In ms, from the first device found. Until then, the list is sorted. */
const FORMING_TIME = 2000

const ignore = () => undefined

export const androidPlugin = () => (getSystem('android') ? plugins.qorBluetooth() : undefined)

function classicStart(
  plugin: ClassicBluetooth,
  options: object,
  onFound: (device: BlueDevice) => void,
): void {
  const onReport = (report: string) => {
    const [device] = parse<(BlueDevice & { deviceType?: number })[]>(report, [])
    if (device?.name && LOW_ENERGY.includes(Number(device.deviceType))) onFound(getDeviceitem(device))
  }
  plugin.startScanByJs(options, onReport).catch(ignore)
}

function classicStop(plugin: ClassicBluetooth): void {
  plugin.stopScanByJs().catch(ignore)
}

export default defineComponent({
  data: () => ({
    /** The kind of device that is being searched for. */
    devicetype: '' as BoxKind | '',
    popShow: false,
    /** Whether a search is running, according to the adapter. */
    searchable: false,
    blueDeviceList: [] as BlueDevice[],
    /** When the list stops being sorted. */
    formedAt: 0,
    /** Whether the last search was started automatically, so that it isn't repeated. */
    isResumed: false,
  }),
  watch: {
    searchable(isRunning: boolean) {
      if (isRunning) this.isResumed = false
    },
  },
  methods: {
    /** The plugin for phones without location hardware, on which Android's normal scan finds nothing. */
    classicPlugin(): ClassicBluetooth | undefined {
      return this.$app.hasLocation ? undefined : androidPlugin()
    },

    /** Starts a search, or stops the running one. */
    discovery(kind?: BoxKind) {
      if (kind) this.devicetype = kind
      if (this.searchable) return this.noDiscovery()
      this.isResumed = false
      this.blueDeviceList = []
      this.formedAt = 0
      const options = { interval: 1 }
      const plugin = this.classicPlugin()
      if (plugin) classicStart(plugin, options, this.addFound)
      else this.$app.start(options, this.addFound).catch(ignore)
    },

    /**
     * Starts the search again when the user returns. Only once: if it fails, it opens the system's settings each time.
     */
    resumeSearch() {
      if (!this.popShow || this.searchable || !this.devicetype || this.isResumed) return
      this.discovery()
      this.isResumed = true
    },

    addFound(device: BlueDevice) {
      // In a browser, the device chosen by the user is the only one that the search finds.
      if (!phone.isNative && this.devicetype && !getBlueDeviceList([device], this.devicetype).length) {
        this.noDiscovery()
        return toast(BOXES[this.devicetype].wrongKind)
      }
      if (!device.type) return
      remember(device)
      this.formedAt ||= clock.now() + FORMING_TIME
      this.blueDeviceList = withFound(this.blueDeviceList, device, clock.now() < this.formedAt)
    },

    noDiscovery(kind?: BoxKind) {
      if (kind) this.devicetype = kind
      this.searchable = false
      const plugin = this.classicPlugin()
      if (plugin) classicStop(plugin)
      else void this.$app.stop()
    },

    async clickSearch(kind: BoxKind) {
      this.devicetype = kind
      this.popShow = true
      await this.$nextTick()
      this.discovery(kind)
    },

    closePop() {
      this.popShow = false
      this.noDiscovery()
    },
  },
})
