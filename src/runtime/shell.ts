import type { CapacitorGlobal } from '@capacitor/core'

/** What the native shell puts into its window before any script of ours runs; a plain browser has none of it. */
const { Capacitor: bridge }: { Capacitor?: Partial<CapacitorGlobal> } = globalThis as object

/** The plugins, and what they stand on, are fetched only where they are needed. */
export const shell = {
  hasPlugins: Boolean(bridge),
  isNative: bridge?.isNativePlatform?.() ?? false,
  /** 'android' or 'ios'; 'web' in a plain browser. */
  platform: bridge?.getPlatform?.() ?? 'web',
  /** The address from which the shell's pages load a file of the phone. */
  fileUrl: (uri: string) => bridge?.convertFileSrc?.(uri) ?? uri,
}
