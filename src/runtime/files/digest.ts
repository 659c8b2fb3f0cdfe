import { createMD5, createSHA1 } from 'hash-wasm'

export type Algorithm = 'md5' | 'sha1'

const HASHERS = { md5: createMD5, sha1: createSHA1 }
/** In bytes. Long videos are read in slices, so as not to fill the memory. */
const SLICE = 4 * 1024 * 1024

export async function digestOf(blob: Blob, algorithm: Algorithm): Promise<string> {
  const hasher = await HASHERS[algorithm]()
  for (let start = 0; start < blob.size; start += SLICE) {
    hasher.update(new Uint8Array(await blob.slice(start, start + SLICE).arrayBuffer()))
  }
  return hasher.digest('hex')
}
