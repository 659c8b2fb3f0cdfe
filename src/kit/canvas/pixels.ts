/** Pixels in rows, with four bytes each. */
export type Pixels = { width: number; height: number; data: ArrayLike<number> }

/** Identifies a snapshot, so that callers don't have to hold its pixels. */
export type Handle = { data: string }

/** A snapshot without its transparent parts. For a layer of strokes, that takes kilobytes rather than megabytes. */
export type Snapshot = { width: number; height: number; runs: [start: number, pixels: Uint32Array][] }

/**
 * The bytes may also come as an object with the positions as keys, which is what a typed array
 * becomes in JSON.
 */
type MaybePixels =
  Partial<Omit<Pixels, 'data'> & { data: ArrayLike<number> | Record<string, number> }> | undefined

/**
 * `Object.values` lists whole-number keys in ascending order, so { 0: 9, 1: 4 } gives 9, 4.
 * Missing data counts as no bytes.
 */
function bytesOf(data: ArrayLike<number> | Record<string, number> = []): ArrayLike<number> {
  return ArrayBuffer.isView(data) && data instanceof Uint8ClampedArray ? data : Object.values(data)
}

export function checkEqualImage(a: MaybePixels, b: MaybePixels): boolean {
  // Images without a size or data equal nothing, not even each other.
  if (!a?.width || !a.height || !a.data || !b?.data || a.width !== b.width || a.height !== b.height)
    return false
  const [first, second] = [bytesOf(a.data), bytesOf(b.data)]
  if (first.length !== second.length) return false
  for (let at = 0; at < first.length; at++) if (first[at] !== second[at]) return false
  return true
}

/**
 * Opaque black is not empty, as its alpha is 255. A missing image is.
 */
export function checkEmptyImage(image: MaybePixels): boolean {
  const bytes = bytesOf(image?.data)
  for (let at = 0; at < bytes.length; at++) if (bytes[at]) return false
  return true
}

export function pack({ width, height, data }: Pick<ImageData, 'width' | 'height' | 'data'>): Snapshot {
  // Views four bytes as one number, so a pixel is skipped only if all four are 0. The data must
  // fill its buffer from the start, as the whole buffer is read.
  const pixels = new Uint32Array(data.buffer)
  const runs: Snapshot['runs'] = []
  for (let at = 0; at < pixels.length; at++) {
    const start = at
    // Stops at a transparent pixel or the end; the outer loop then steps over it. `slice` copies
    // the run, so the snapshot doesn't hold on to the full image.
    while (at < pixels.length && pixels[at]) at++
    if (at > start) runs.push([start, pixels.slice(start, at)])
  }
  return { width, height, runs }
}

export function unpack({ width, height, runs }: Snapshot) {
  // Starts out as zeros, so the gaps between runs are already transparent.
  const pixels = new Uint32Array(width * height)
  for (const [start, run] of runs) pixels.set(run, start)
  return { width, height, data: new Uint8ClampedArray(pixels.buffer) }
}

export function pixelAt({ width, data }: Pixels, x: number, y: number) {
  // In an image 2 wide, the pixel at (1, 1) starts at byte (2 + 1) * 4 = 12.
  const rgba = [0, 1, 2, 3].map((channel) => data[(y * width + x) * 4 + channel])
  const [R, G, B, A] = rgba
  return { R, G, B, A, rgba }
}

/** Applies a colour filter. Changes the image data itself. */
export function getFilterColor<Image extends { data: Uint8ClampedArray }>(
  image: Image,
  kind: 'gray' | 'reverse' = 'gray',
): Image {
  const { data } = image
  if (kind === 'reverse') data.forEach((byte, at) => (data[at] = byte ^ 255))
  else
    for (let at = 0; at < data.length; at += 4)
      data.fill((data[at] + data[at + 1] + data[at + 2]) / 3, at, at + 3)
  return image
}
