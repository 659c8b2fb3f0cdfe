import { shell } from '../shell'
import { failure, fileUri } from './paths'

/** An iPhone's shell gives sounds and videos a status only when a part of the file is asked for. */
const headers: HeadersInit = shell.platform === 'ios' ? { Range: 'bytes=0-' } : {}

/** The content of a file at an absolute place of the phone. */
export async function readPhoneFile(place: string): Promise<Blob> {
  const reply = await fetch(shell.fileUrl(fileUri(place)), { headers })
  if (!reply.ok) throw failure(`read:fail status ${reply.status}`)
  return reply.blob()
}
