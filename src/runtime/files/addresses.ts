/** Signs that would end the name early where lists of addresses are joined or an address is taken apart. */
const UNSAFE_SIGNS = /[\\/?#,|]/g

/** An address lives until it is released or the app ends, and its blob with it. */
const given = new Map<string, Blob>()

/** The name behind the "#" is for rules that look at the extension; loading the address ignores it. */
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
