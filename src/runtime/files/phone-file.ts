import { shell } from '../shell'
import { failure, fileUri } from './paths'

/** An iPhone's shell only sends a status for sound and video if a range is requested. */
const headers: HeadersInit = shell.platform === 'ios' ? { Range: 'bytes=0-' } : {}

/** Reads a file by its absolute path on the phone. */
export async function readPhoneFile(place: string): Promise<Blob> {
  const reply = await fetch(shell.fileUrl(fileUri(place)), { headers })
  if (!reply.ok) throw failure(`read:fail status ${reply.status}`)
  return reply.blob()
}
