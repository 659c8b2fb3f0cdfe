import { Capacitor, registerPlugin } from '@capacitor/core'

/** One step of an object-store transfer: 1 progress, 2 the upload's id, 0 stored, -1 failed. */
export interface StoreReport {
  code: number
  data?: unknown
  msg?: string
}

export interface ObjectStoreUploader {
  upload(
    parameters: {
      endPoint: string
      bucket: string
      accessKey: string
      secretKey: string
      sessionToken: string
      objectKey: string
      /** An absolute place in the phone's file system. */
      filePath: string
    },
    /** A refused call comes with null. */
    onReport: (report: StoreReport | null) => void,
  ): Promise<unknown>
}

export interface PickedEntry {
  filePath: string
  fileRealName?: string
  realFileName?: string
  fileName?: string
  fileSize?: number | string
  fileExtension?: string
}

export interface NativeFilePicker {
  /** `result` "yes": the app may read what its own picker shows. */
  isHaveSecurityScopeGrant(options: { type: string }): Promise<{ result?: string }>
  /** `code` 0: allowed. */
  reqCustomPickerPermission(options: object): Promise<{ code: number; detail?: string }>
  /** The system's picker. */
  showNativePicker(options: object): Promise<{ code: number; files?: PickedEntry[] }>
  /** The plugin's own. */
  showPicker(options: object): Promise<{ code: number; files?: PickedEntry[] }>
}

function optional<T>(name: string): () => T | undefined {
  const plugin = registerPlugin<T>(name)
  return () => (Capacitor.isPluginAvailable(name) ? plugin : undefined)
}

/** What a school's own build of the shell may bring along; everything works without it as well. */
export const plugins = {
  objectStoreUploader: optional<ObjectStoreUploader>('ObjectStoreUploader'),
  nativeFilePicker: optional<NativeFilePicker>('NativeFilePicker'),
}
