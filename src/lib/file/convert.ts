import { device } from '@/runtime/device'
import { files } from '@/runtime/files'
import { attempt } from '../utils'

/** The folder for files made from data in memory. */
const TEMPORARY = '_doc/apptemp'
let made = 0

/** The address for a "data:" address's content: a file on a phone, an object URL in a browser. */
export async function base64ToPath(dataUrl: string): Promise<string> {
  const [, subtype] = /^data:\w+\/([\w.+-]+);/.exec(dataUrl) ?? []
  if (!subtype) throw new Error('base64 error')
  const name = `${Date.now()}${made++}.${subtype}`
  const blob = dataURLtoBlob(dataUrl)
  if (!device.isNative) return files.address(blob, name)
  await files.write(`${TEMPORARY}/${name}`, blob)
  return files.localUrl(`${TEMPORARY}/${name}`)
}

export async function pathToBase64(path: string): Promise<string> {
  return blobToDataURL(await files.blobOf(path))
}

export function blobToBlobURL(blob: Blob): string {
  return URL.createObjectURL(blob)
}

export function blobToDataURL(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(blob)
  })
}

export const fileToDataURL = blobToDataURL

export function blobToFile(blob: Blob, name: string): File {
  return new File([blob], name, { type: blob.type, lastModified: Date.now() })
}

/** Rejects with false if the address has no content. */
export function bloburlToBlob(url: string): Promise<Blob> {
  return files.blobOf(url).catch(() => {
    throw false
  })
}

export async function bloburlToArrayBuffer(url: string): Promise<ArrayBuffer> {
  return (await bloburlToBlob(url)).arrayBuffer()
}

export async function bloburlToDataURL(url: string, raw?: false): Promise<string>
export async function bloburlToDataURL(url: string, raw: true): Promise<Blob>
export async function bloburlToDataURL(url: string, raw = false): Promise<string | Blob> {
  const blob = await bloburlToBlob(url)
  return raw ? blob : blobToDataURL(blob)
}

/** If the name is only an extension, the current time is put in front of it. */
export async function bloburlToFile(url: string, name = 'file.pdf'): Promise<File> {
  return blobToFile(await bloburlToBlob(url), name.startsWith('.') ? Date.now() + name : name)
}

function bytesOf(binary: string): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(binary.length)
  for (let index = 0; index < binary.length; index++) bytes[index] = binary.charCodeAt(index)
  return bytes
}

/** Converts a "data:" address to a blob. A text without data gives an empty one. */
export function dataURLtoBlob(dataUrl: string): Blob {
  const [start = dataUrl, header = ''] = /^data:([^,]*),/.exec(dataUrl) ?? []
  const payload = dataUrl.slice(start.length)
  const content = attempt(
    () => (header.endsWith(';base64') ? bytesOf(atob(payload)) : decodeURIComponent(payload)),
    '',
  )
  return new Blob([content], { type: header.split(';')[0] })
}

export function dataURLtoFile(dataUrl: string, name: string | number = Date.now()): File {
  const blob = dataURLtoBlob(dataUrl)
  return blobToFile(blob, `${name}.${blob.type.split('/')[1]}`)
}
