/** Decodes a URI component. A text that was never encoded, such as "50%", is returned as it is. */
export function decode(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}
