const PATIENCE = 10000
const KNOWN_ENDING = /[a-z\d]\.(com|cn|net|org|edu|gov)$/

/** Completes a web address that somebody typed; '' if it isn't one. */
export function fullAddress(text: string): string {
  if (!text) return text
  const bare = text.replace(/\s/g, '').replace(/\/$/, '')
  const address = /^https?:\/\//i.test(bare) ? bare : `http://${bare}`
  return address.startsWith('http') || KNOWN_ENDING.test(address) ? address : ''
}

/** Resolves if the address answers, or if it only takes too long. */
export async function findAnswer(url: string): Promise<Response | undefined> {
  try {
    // With `no-cors`, any host can be asked, as long as the reply isn't read.
    return await fetch(url, { method: 'HEAD', mode: 'no-cors', signal: AbortSignal.timeout(PATIENCE) })
  } catch (error) {
    const { name, message } = error as Error
    if (name === 'TimeoutError') return undefined
    throw { errMsg: `request:fail ${message}` }
  }
}
