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

/** 'prompt': a question would be put to the person. */
export type PermissionState = 'granted' | 'denied' | 'prompt' | 'unsupported'

/** Where the state of one permission comes from; undefined where the system keeps it to itself. */
export interface Source {
  read(): Promise<PermissionState | undefined>
  ask(): Promise<PermissionState>
}

export type Sources = Record<PermissionKind, Source>
