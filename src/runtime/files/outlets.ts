/** A file on its way out of the app. */
export interface Parcel {
  name: string
  blob(): Promise<Blob>
  /** The absolute path of a real file; made first when there is none yet. */
  place(): Promise<string>
}

/** How the system shows, passes on and keeps a file. Each rejects when it can't. */
export interface Outlets {
  open(parcel: Parcel): Promise<void>
  share(parcel: Parcel, sheetTitle: string): Promise<void>
  /** Gives the picture's place in the album, where the system tells it. */
  saveToAlbum(parcel: Parcel): Promise<string>
}
