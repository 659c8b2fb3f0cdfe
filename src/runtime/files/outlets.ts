/** A file to be opened, shared or saved outside the app. */
export interface Parcel {
  name: string
  blob(): Promise<Blob>
  /** The absolute path of the file. Writes it to disk first if necessary. */
  place(): Promise<string>
}

/** Opens, shares and saves files by the system's means. Each function rejects if it fails. */
export interface Outlets {
  open(parcel: Parcel): Promise<void>
  share(parcel: Parcel, sheetTitle: string): Promise<void>
  /** Returns the picture's path in the album, if the system tells it. */
  saveToAlbum(parcel: Parcel): Promise<string>
}
