/**
 * Encodes a blob as bare Base64: reads it as a data URL and cuts the prefix through the comma.
 */
export function toBase64(blob: Blob): Promise<string> {
  if (!blob.size) return Promise.resolve('')
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result).replace(/^.*?,/, ''))
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(blob)
  })
}
