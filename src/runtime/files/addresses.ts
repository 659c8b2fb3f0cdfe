/** Characters that would break a list of addresses, or the parsing of one. */
const UNSAFE_SIGNS = /[\\/?#,|]/g

/** The blobs behind the addresses that were handed out. They are kept until released, or until the app ends. */
const given = new Map<string, Blob>()

/** Makes an address for a blob. The name after the "#" is ignored when loading, but shows the file's extension. */
export function addressOf(blob: Blob, name: string): string {
  const address = `${URL.createObjectURL(blob)}#/${name.replace(UNSAFE_SIGNS, '_')}`
  given.set(address, blob)
  return address
}

export function blobBehind(address: string): Blob | undefined {
  return given.get(address)
}

export function release(address: string): void {
  given.delete(address)
  URL.revokeObjectURL(address.split('#', 1)[0])
}
