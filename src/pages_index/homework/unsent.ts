// Text that was typed and not sent waits until the app restarts, as the attachments beside it do.
const texts = new Map<string, string>()

export const unsentText = (key: string): string => texts.get(key) ?? ''

export function keepText(key: string, text = '') {
  if (text) texts.set(key, text)
  else texts.delete(key)
}
