/** Values that the device's storage refused, because it is full or forbidden. They last until the app is closed. */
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

/** Stores a text. Returns false if it will be lost when the app is closed. */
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
    // A forbidden storage is empty anyway.
  }
}

function keys(): string[] {
  try {
    return [...new Set([...Object.keys(localStorage), ...kept.keys()])]
  } catch {
    return [...kept.keys()]
  }
}

/** Calls `fn` whenever another browser tab has changed the storage. */
function onChange(fn: () => void): void {
  addEventListener('storage', fn)
}

export const storage = { get, set, getText, setText, remove, keys, onChange }
