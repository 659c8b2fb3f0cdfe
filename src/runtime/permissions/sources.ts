export type PermissionKind =
  | 'camera'
  | 'microphone'
  | 'location'
  | 'notifications'
  | 'bluetooth'
  | 'files'
  | 'album'
  | 'phone'
  | 'contacts'
  | 'calendar'
  | 'sensors'

/** 'prompt': the user hasn't been asked yet. 'refused': the user refused, but the system would ask again. */
export type PermissionState = 'granted' | 'denied' | 'refused' | 'prompt' | 'unsupported'

export const canAsk = (state: PermissionState) => state === 'prompt' || state === 'refused'

/** Reads and asks for one permission. `read` returns undefined if the system doesn't reveal the state. */
export interface Source {
  read(): Promise<PermissionState | undefined>
  ask(): Promise<PermissionState>
}

export type Sources = Record<PermissionKind, Source>
