import { device, type SystemFacts, type VibrationKind } from '@/runtime/device'
import { feedback } from '@/runtime/feedback'
import { $native } from '../native'

/** Facts about the device, or one of them. With "os" and a comma list, whether the system is in the list. */
export function getSystem(): SystemFacts
export function getSystem(key: 'brand' | 'id' | 'version' | 'os'): string
export function getSystem(key: 'android' | 'ios'): boolean
export function getSystem(key: 'os', names: string): boolean
export function getSystem(key?: string, names = ''): SystemFacts | string | boolean {
  const facts = device.facts()
  switch (key) {
    case 'brand':
      return facts.deviceBrand
    case 'id':
      return facts.appId
    case 'version':
      return facts.appVersion
    case 'android':
    case 'ios':
      return facts.osName === key
    case 'os':
      if (!names) return facts.osName
      // "mac" also matches "macos".
      return names.split(',').some((name) => name && facts.osName.startsWith(name.trim()))
    default:
      return facts
  }
}

/** Returns "phone", "pad" or "pc". */
export function from(): string {
  return device.facts().deviceType
}

export interface VibrationOptions {
  type?: string
  success?(result: { errMsg: string }): void
  fail?(error: { errMsg: string }): void
}

const KINDS: VibrationKind[] = ['light', 'medium', 'heavy']

export function vibrate(first: string | boolean | VibrationOptions = 'medium', long = false): void {
  if (typeof first === 'boolean') return vibrate('medium', first)
  const { type, success, fail }: VibrationOptions = typeof first === 'string' ? { type: first } : first
  const kind = KINDS.find((known) => known === type)
  device.vibrate({ kind, long }).then(
    () => success?.({ errMsg: 'vibrate:ok' }),
    (error) => fail?.(error),
  )
}

export function quit(): void {
  $native.exitApp()
}

/** Removes the default menu for a long press on a picture, on Android only. */
export function disableLongpressSave(): void {
  if (getSystem('android')) feedback.setPreviewActions({ itemList: [] })
}
