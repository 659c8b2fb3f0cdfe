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

/** 'prompt': nobody has answered yet. 'refused': with a no that isn't final, so the system would ask again. */
export type PermissionState = 'granted' | 'denied' | 'refused' | 'prompt' | 'unsupported'

export const canAsk = (state: PermissionState) => state === 'prompt' || state === 'refused'

/** Where the state of one permission comes from; undefined where the system keeps it to itself. */
export interface Source {
  read(): Promise<PermissionState | undefined>
  ask(): Promise<PermissionState>
}

export type Sources = Record<PermissionKind, Source>
