/**
 * The device manager. Pages that use Bluetooth devices mix it in, and call its methods on the App:
 *
 *   mixins: [deviceManager],
 *   await this.$app.initBluetooth()
 */
import { defineComponent } from 'vue'
import { clock } from '@/runtime/clock'
import { createDeviceManager, type DeviceManager } from './manager'

declare module '../app' {
  interface App extends DeviceManager {}
}

export const deviceManager = defineComponent({
  beforeCreate() {
    if (Reflect.has(this.$app, 'initBluetooth')) return
    const manager = createDeviceManager(clock)
    Object.assign(this.$app, manager)
    manager.setDevicetype()
    // The stored records may still say "connected" from the last run.
    manager.resetDeviceinfo(true)
  },
})
