/** Three general helpers, installed as globals unless the JavaScript engine already has them. */
type Row = Record<string, unknown>

const isObject = (value: unknown): value is Row => typeof value === 'object'

function forEach(
  value: unknown,
  handler: (item: unknown, key: number | string, source: unknown) => void,
): void {
  if (value === null || value === undefined) return
  if (Array.isArray(value)) value.forEach(handler)
  else if (isObject(value)) Object.keys(value).forEach((key) => handler(value[key], key, value))
  else handler(value, 0, [value])
}

function deepClone(value: unknown): unknown {
  if (value === null || (typeof value !== 'object' && typeof value !== 'function')) return value
  const copy: Row | unknown[] = Array.isArray(value) ? [] : {}
  for (const [key, item] of Object.entries(value))
    Reflect.set(copy, key, isObject(item) ? deepClone(item) : item)
  return copy
}

function deepMerge(...sources: unknown[]): Row {
  const merged: Row = {}
  for (const source of sources) {
    forEach(source, (value, key) => {
      // Setting a field of this name would change the prototype.
      if (key === '__proto__') return
      const held = Object.hasOwn(merged, key) ? merged[key] : undefined
      if (!isObject(value)) merged[key] = value
      else merged[key] = isObject(held) ? deepMerge(held, value) : deepMerge(value)
    })
  }
  return merged
}

for (const [name, helper] of Object.entries({ forEach, deepClone, deepMerge })) {
  if (!(name in globalThis)) Reflect.set(globalThis, name, helper)
}
