// Requests can contain anything, so operations read their fields with these functions, never by casting the type.

export type Fields = Record<string, unknown>

export function isRecord(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

export function text(value: unknown): string {
  if (typeof value === 'string') return value
  return typeof value === 'number' || typeof value === 'boolean' ? String(value) : ''
}

export function whole(value: unknown, fallback = 0): number {
  const number = Math.trunc(Number(text(value)))
  return text(value) !== '' && Number.isSafeInteger(number) ? number : fallback
}

/** Reads a comma list, or an array of texts and numbers. */
export function list(value: unknown): string[] {
  const parts = Array.isArray(value) ? value.map(text) : text(value).split(',')
  return parts.map((part) => part.trim()).filter(Boolean)
}

/** Reads an object, which may be sent as JSON text. */
export function record(value: unknown): Fields {
  const parsed = fromJson(value)
  return isRecord(parsed) ? parsed : {}
}

/** Reads an array of objects, which may be sent as JSON text. */
export function records(value: unknown): Fields[] {
  const parsed = fromJson(value)
  return Array.isArray(parsed) ? parsed.filter(isRecord) : []
}

function fromJson(value: unknown): unknown {
  if (typeof value !== 'string') return value
  try {
    return JSON.parse(value)
  } catch {
    return undefined
  }
}
