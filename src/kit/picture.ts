import { files } from '@/runtime/files'

/** Loads a picture as a file: drawing one directly from another host would make the canvas unreadable. */
export async function loadPicture(source: string | Blob): Promise<HTMLImageElement> {
  const url = URL.createObjectURL(typeof source === 'string' ? await files.blobOf(source) : source)
  const picture = new Image()
  picture.src = url
  try {
    await picture.decode()
    return picture
  } finally {
    URL.revokeObjectURL(url)
  }
}
