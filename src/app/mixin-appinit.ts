import type { UpdateInfo } from '@/lib/updater'
import type { DeviceState } from '@/store'

export interface AppInit {
  /** Records what is known about the device. */
  _appDevice(): DeviceState
  /** Asks whether the service answers, and signs in again when it does. */
  appNetwork(): void
  _appNetworking(): void
  /** Resolves 2 when the service answers; rejects 1 when it doesn't, and nothing right after another question. */
  getNetworkStatus(address?: string): Promise<2>
  _appSocket(): void
  _appSet(): void
  _onkey(event: { keyCode?: number; which?: number; charCode?: number }): void
  /** Asks for a newer version; the callback hears what there is, or {}. */
  updateApp(callback?: (info: Partial<UpdateInfo>) => void): void
  /** Plays a sound in place of the one before. */
  sendAudio2(src?: string): void
}

declare module './app' {
  interface App extends AppInit {}
}
