/** Heart-rate straps with the standard service. They take no commands. */

import { isName, serviceKind } from './ble/names'
import { frameBytes, type DeviceConfig } from './frames'

const DEVICE_NAME = '心率带'
const SERVICE_NAME = 'CL831,CL837,E2_'
const SERVICE_UUID = '0000180D'
const NOTIFY_UUID = ''
const WRITE_UUID = ''

export function config(): DeviceConfig {
  return { name: SERVICE_NAME, service: SERVICE_UUID, notify: NOTIFY_UUID, write: WRITE_UUID }
}

export function devtype(name = '', retname = false): 'heartrate' | typeof DEVICE_NAME | '' {
  if (!isName(name, SERVICE_NAME) && serviceKind(name) !== 'heartrate') return ''
  return retname ? DEVICE_NAME : 'heartrate'
}

/** The measurement's bytes: the format's flags, then the rate in beats per minute. */
export function decode(hexStr: string, splitstr = ''): number[] | false {
  return frameBytes(hexStr, splitstr)
}
