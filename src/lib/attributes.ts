import { toText } from './coerce'
import { isRecord } from './utils'

/** Converts "fontSize" to "font-size". */
export function hump2hyphen(text: unknown): string {
  return toText(text)
    .replace(/([a-z\d])([A-Z])/g, '$1-$2')
    .toLowerCase()
}

/** The names of all fields with a truthy value, as a class list: { on: true, big: 0 } gives "on ". */
export function obj2strClass(classes: unknown): string {
  if (!isRecord(classes)) return ''
  return Object.keys(classes)
    .filter((name) => classes[name])
    .map((name) => `${name} `)
    .join('')
}

/** The text of a style attribute; names may be written in lower camel case. */
export function obj2strStyle(styles: unknown): string {
  if (!isRecord(styles)) return ''
  return Object.keys(styles)
    .map((name) => `${name.startsWith('--') ? name : hump2hyphen(name)}:${toText(styles[name])};`)
    .join('')
}

/** Parses a style attribute. A ";" within brackets, as in a data address, doesn't end a property. */
export function str2objStyle(text: unknown): Record<string, string> {
  const styles: Record<string, string> = {}
  for (const [declaration] of toText(text).matchAll(/(?:\([^)]*\)?|[^;(])+/g)) {
    const colon = declaration.indexOf(':')
    const [name, value] = [declaration.slice(0, colon).trim(), declaration.slice(colon + 1).trim()]
    if (colon > 0 && name && value) styles[name] = value
  }
  return styles
}
