const PATIENCE = 10000
const KNOWN_ENDING = /[a-z\d]\.(com|cn|net|org|edu|gov)$/

/** The full form of a web address that somebody typed; '' for what is none. */
export function fullAddress(text: string): string {
  if (!text) return text
  const bare = text.replace(/\s/g, '').replace(/\/$/, '')
  const address = /^https?:\/\//i.test(bare) ? bare : `http://${bare}`
  return address.startsWith('http') || KNOWN_ENDING.test(address) ? address : ''
}

/** Resolves when somebody answers there, also when the answer takes too long to wait for. */
export async function findAnswer(url: string): Promise<Response | undefined> {
  try {
    // Whoever doesn't read the answer may ask any host.
    return await fetch(url, { method: 'HEAD', mode: 'no-cors', signal: AbortSignal.timeout(PATIENCE) })
  } catch (error) {
    const { name, message } = error as Error
    if (name === 'TimeoutError') return undefined
    throw { errMsg: `request:fail ${message}` }
  }
}
