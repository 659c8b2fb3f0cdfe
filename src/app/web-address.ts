const KNOWN_ENDING = /[a-z\d]\.(com|cn|net|org|edu|gov)$/

/** Completes a web address that somebody typed; '' if it isn't one. */
export function fullAddress(text: string): string {
  if (!text) return text
  const bare = text.replace(/\s/g, '').replace(/\/$/, '')
  const address = /^https?:\/\//i.test(bare) ? bare : `http://${bare}`
  return address.startsWith('http') || KNOWN_ENDING.test(address) ? address : ''
}
