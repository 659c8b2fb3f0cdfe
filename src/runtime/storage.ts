/** What the device's own storage refused (full or forbidden) lives on here until the app ends. */
const kept = new Map<string, string>()

function getText(key: string): string | null {
  const text = kept.get(key)
  if (text !== undefined) return text
  try {
    return localStorage.getItem(key)
  } catch {
    return null
  }
}

/** False when the value will not outlive this run of the app. */
function setText(key: string, text: string): boolean {
  try {
    localStorage.setItem(key, text)
    kept.delete(key)
    return true
  } catch {
    kept.set(key, text)
    return false
  }
}

function get(key: string): unknown {
  const text = getText(key)
  if (text === null) return undefined
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

function set(key: string, value: unknown): boolean {
  try {
    return setText(key, JSON.stringify(value) ?? 'null')
  } catch {
    return false
  }
}

function remove(key: string): void {
  kept.delete(key)
  try {
    localStorage.removeItem(key)
  } catch {
    // A forbidden storage holds nothing to remove.
  }
}

function keys(): string[] {
  try {
    return [...new Set([...Object.keys(localStorage), ...kept.keys()])]
  } catch {
    return [...kept.keys()]
  }
}

/** Calls `fn` whenever another tab of the browser has written. */
function onChange(fn: () => void): void {
  addEventListener('storage', fn)
}

export const storage = { get, set, getText, setText, remove, keys, onChange }
