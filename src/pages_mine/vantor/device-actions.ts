/** The actions of the device page: binding, connecting and removing devices, and connecting automatically. */
import { defineComponent } from 'vue'
import { isBound, slotOf, updateSlot } from '@/app/devices/records'
import { hasAddress } from '@/common/device-status'
import { choose, confirm } from '@/common/dialogs'
import { toast } from '@/lib/uniapi'
import { empty } from '@/lib/utils'
import { clock } from '@/runtime/clock'
import { device as phone } from '@/runtime/device'
import { feedback } from '@/runtime/feedback'
import type { BlueDevice } from '@/store'
import { BOXES, deviceConflict, failureText, getTypename, type BoxKind } from './boxes'
import deviceCode from './device-code'
import deviceSearch from './device-search'

const BIND_MENU = ['扫码绑定', '搜索绑定']
const LONGEST_LOADING = 5000
const CONNECT_SECONDS = 10
const UNBIND_DELAY = 1500
const AUTO_CONNECT_DELAY = 3000

/** What identifies a device. iPhones and browsers don't reveal addresses, so there only the name can be used. */
function keyOf({ deviceId, mac, name }: BlueDevice): string | undefined {
  const tellsAddresses = phone.isNative && phone.facts().osName === 'android'
  return deviceId || (tellsAddresses ? mac || name : name || mac)
}

export default defineComponent({
  mixins: [deviceSearch, deviceCode],
  data: () => ({
    /** The kinds that are shown. The name is misspelt, but already in use. */
    deviceConifg: [] as BoxKind[],
    /** The devices of a running test. No other ones can be connected. */
    devices: [] as string[],
    /** The text about the last failed connection. */
    errmsg: '',
    autoConnecting: false,
  }),
  events: {
    'bluetooth-id-change'(former, deviceId) {
      this.devices = this.devices.map((id) => (id === former ? deviceId : id))
    },
  },
  methods: {
    /** The bound device of a kind; {} if there is none. */
    boxOf(kind: BoxKind): BlueDevice {
      return hasAddress(slotOf(kind)) ? this.$app.mergeBlueDevice2(slotOf(kind)) : {}
    },

    getStatus({ deviceId }: BlueDevice): number {
      return this.$app.getConnectStatus(deviceId)
    },

    /** Why this kind can't be connected now; '' if it can. */
    conflictOf(kind: BoxKind): string {
      const conflict = deviceConflict[kind]
      return conflict && this.getStatus(this.boxOf(conflict.rival)) ? conflict.text : ''
    },

    async clickConnect(record: BlueDevice, kind: BoxKind) {
      this.devicetype = kind
      if (!hasAddress(record)) await this.clickBind(kind)
      else if (this.getStatus(record)) await this.clickDisconnect(record, kind)
      else await this.connect(record, kind)
    },

    async clickBind(kind: BoxKind) {
      const index = await choose(BIND_MENU)
      if (index === 0) await this.clickScan(kind)
      if (index === 1) await this.clickSearch(kind)
    },

    async clickMore(record: BlueDevice, kind: BoxKind) {
      this.devicetype = kind
      const index = await choose([
        ...BIND_MENU,
        '移除绑定',
        ...(record.mac || record.mac1 ? ['设备二维码'] : []),
      ])
      if (index === 0) await this.clickScan(kind)
      if (index === 1) await this.clickSearch(kind)
      if (index === 2) await this.clickDel(record, kind)
      if (index === 3) await this.clickQCode(record, kind)
    },

    async clickScan(kind: BoxKind) {
      const code = await this.$app.scan().catch(() => undefined)
      if (!code) return
      const named = this.$app.getQCode(code.result)
      if (empty(named)) return toast('无法识别设备')
      const device = this.$app.getDeviceitem(named)
      if (!device.name) return toast('不支持的二维码')
      if (device.type !== kind) return toast(BOXES[kind].wrongKind)
      if (kind === 'bike') this.$app.bind(device)
      else await this.connect(device, kind)
    },

    async connect(record: BlueDevice, kind: BoxKind) {
      this.devicetype = kind
      const key = keyOf(record)
      const device = this.$app.getDeviceitem(record)
      if (!key) return toast('蓝牙信息不全无法连接')
      // A scanned code doesn't contain the id, but the devices of a test are known.
      const { deviceId = '' } = this.$app.mergeBlueDevice2(device)
      if (this.devices.length && !this.devices.includes(deviceId)) return toast('非当前评测设备')
      if (kind === 'vantor') this.bindVantor()
      // A bike only accepts connections while it is being ridden, so connecting a new one takes a second tap.
      const isNewBike = kind === 'bike' && !this.$app.getIndex(device, this.boxOf(kind))
      this.$app.bind(device)
      if (isNewBike) return
      const conflict = this.conflictOf(kind)
      if (conflict) return toast(conflict)
      if (this.popShow) this.closePop()
      await this.openLink(key, device)
    },

    bindVantor() {
      if (!this.isLogin) toast('请先登录')
    },

    async openLink(key: string, device: BlueDevice) {
      const hideLoading = feedback.loading({ title: '连接中...', mask: true, duration: LONGEST_LOADING })
      try {
        await this.$app.connectName(key, false, { timeout: CONNECT_SECONDS })
        this.errmsg = ''
      } catch (reason) {
        this.errmsg = failureText(reason, this.$app.getDeviceType(device, true)) ?? this.errmsg
      }
      hideLoading()
    },

    async clickDisconnect(record: BlueDevice, kind: BoxKind) {
      if (await confirm(`确认断开${getTypename(kind)}吗？`)) this.disconnect(record)
    },

    disconnect(record: BlueDevice) {
      this.$app.disconnect(record).catch(() => undefined)
    },

    async clickDel(record: BlueDevice, kind: BoxKind) {
      if (!(await confirm(`确认解绑${getTypename(kind)}吗？`))) return
      const status = this.getStatus(record)
      this.disconnect(record)
      if (!status) return void this.$app.unbind(record)
      const hideLoading = feedback.loading({ title: '正在断开...', mask: true, duration: LONGEST_LOADING })
      // Don't use the page's timer: the device must be removed even if the page was closed.
      clock.setTimeout(() => {
        hideLoading()
        this.$app.unbind(record)
      }, UNBIND_DELAY)
    },

    async clickAutoConnect({ autoable }: BlueDevice, kind: BoxKind) {
      this.devicetype = kind
      if (!(await confirm(`${autoable ? '关闭' : '开启'}${getTypename(kind)}自动连接吗`)) || !isBound(kind))
        return
      updateSlot(kind, { autoable: 1 - (slotOf(kind).autoable ?? 0) })
      const record = this.boxOf(kind)
      if (!record.autoable && record.connected !== 2) this.disconnect(record)
      if (record.autoable && !record.connected && !this.conflictOf(kind)) await this.connect(record, kind)
    },

    autoConnect() {
      if (this.autoConnecting) return
      this.autoConnecting = true
      this.$later(() => {
        const kinds = this.deviceConifg.filter((kind) => this.boxOf(kind).autoable === 1)
        const chosen = kinds.filter((kind) => kind !== 'treadmill' || !kinds.includes('bike'))
        if (chosen.length) void this.$app.autoConnect(chosen.map(this.boxOf))
        this.autoConnecting = false
      }, AUTO_CONNECT_DELAY)
    },
  },
})
