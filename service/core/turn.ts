/*
 * Rotates a PNG by a quarter turn on its raw bytes. The pixel data is joined, inflated and
 * unfiltered in place, then each pixel is copied to its turned position and the result is packed
 * into new chunks. Only the header, pixel data and end chunk are written, so other chunks are
 * lost.
 */
import { crc32, deflateSync, inflateSync } from 'node:zlib'

const SIGNATURE = Buffer.from('89504e470d0a1a0a', 'hex')
/** Bytes for each pixel, by colour type. Canvases export one of these two. */
const PIXEL_SIZES: Record<number, number | undefined> = { 2: 3, 6: 4 }
const MAX_BYTES = 128 * 1024 * 1024

function chunksOf(png: Buffer, name: string): Buffer[] {
  const found = []
  // Besides its content, a chunk has a 4-byte length, a 4-byte name and a 4-byte checksum: 12
  // bytes.
  for (let at = SIGNATURE.length; at + 12 <= png.length; at += png.readUInt32BE(at) + 12)
    if (png.toString('latin1', at + 4, at + 8) === name)
      found.push(png.subarray(at + 8, at + 8 + png.readUInt32BE(at)))
  return found
}

function chunk(name: string, content: Buffer): Buffer {
  const whole = Buffer.concat([Buffer.alloc(4), Buffer.from(name), content, Buffer.alloc(4)])
  whole.writeUInt32BE(content.length)
  whole.writeUInt32BE(crc32(whole.subarray(4, -4)), whole.length - 4)
  return whole
}

function predicted(filter: number, left: number, up: number, corner: number): number {
  if (filter === 1) return left
  if (filter === 2) return up
  if (filter === 3) return (left + up) >> 1
  // Picks the neighbour nearest to left + up - corner; ties must favour left, then up. For 10, 20
  // and 12, the estimate is 18 and the distances are 8, 2 and 6, so up wins.
  const toLeft = Math.abs(up - corner)
  const toUp = Math.abs(left - corner)
  const toCorner = Math.abs(left + up - 2 * corner)
  if (toLeft <= toUp && toLeft <= toCorner) return left
  return toUp <= toCorner ? up : corner
}

/** Removes the filters of the rows. Each row begins with the number of its filter. */
function unfilter(rows: Buffer, stride: number, size: number) {
  for (let start = 0; start < rows.length; start += stride) {
    const filter = rows[start]
    for (let at = start + 1; filter && at < start + stride; at++) {
      const hasLeft = at - size > start
      const corner = start && hasLeft ? rows[at - stride - size] : 0
      // The neighbours must already be restored, hence the order from the top left. Sums wrap at
      // 256.
      rows[at] += predicted(filter, hasLeft ? rows[at - size] : 0, start ? rows[at - stride] : 0, corner)
    }
  }
}

/** Rotates a PNG that was displayed at 90 or -90 degrees. Throws for other kinds of files. */
export function turnBack(png: Buffer, deg: number): Buffer {
  // Copied because the size is overwritten below, and `chunksOf` returns views of the input.
  const header = Buffer.from(chunksOf(png, 'IHDR')[0])
  const [width, height] = [header.readUInt32BE(0), header.readUInt32BE(4)]
  const size = PIXEL_SIZES[header[9]]
  if (!size || header[8] !== 8 || header[12]) throw new Error('Not a PNG of a canvas')
  const rows = inflateSync(Buffer.concat(chunksOf(png, 'IDAT')), { maxOutputLength: MAX_BYTES })
  const [stride, turnedStride] = [width * size + 1, height * size + 1]
  if (rows.length !== stride * height) throw new Error('A broken PNG')
  unfilter(rows, stride, size)

  // Zero-filled, so each new row starts with filter 0, which means unfiltered.
  const turned = Buffer.alloc(turnedStride * width)
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++) {
      const from = y * stride + 1 + x * size
      // A positive angle turns counterclockwise: the top right pixel becomes the top left one.
      const to =
        deg > 0
          ? (width - 1 - x) * turnedStride + 1 + y * size
          : x * turnedStride + 1 + (height - 1 - y) * size
      for (let byte = 0; byte < size; byte++) turned[to + byte] = rows[from + byte]
    }
  header.writeUInt32BE(height, 0)
  header.writeUInt32BE(width, 4)
  return Buffer.concat([
    SIGNATURE,
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(turned)),
    chunk('IEND', Buffer.alloc(0)),
  ])
}
