import { files } from '@/runtime/files'

/** Read as a file, since a canvas gives nothing away once a picture of another host was drawn on it. */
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
