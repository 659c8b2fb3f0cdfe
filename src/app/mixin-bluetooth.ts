export interface BluetoothManager {
  /** Whether two records mean the same device, by the identity values named. */
  getIndex(a: object, b: object, keys?: string | string[]): boolean
}

declare module './app' {
  interface App extends BluetoothManager {}
}
