import type { CapacitorGlobal } from '@capacitor/core'

/** The object that the native shell adds to its window before the app's scripts run. Undefined in a browser. */
const { Capacitor: bridge }: { Capacitor?: Partial<CapacitorGlobal> } = globalThis as object

/** Facts about the native shell. Plugins are loaded separately, where they are needed. */
export const shell = {
  hasPlugins: Boolean(bridge),
  isNative: bridge?.isNativePlatform?.() ?? false,
  /** 'android' or 'ios'; 'web' in a plain browser. */
  platform: bridge?.getPlatform?.() ?? 'web',
  /** The address under which the shell's pages can load a file of the phone. */
  fileUrl: (uri: string) => bridge?.convertFileSrc?.(uri) ?? uri,
}
