/** A form's values as JSON texts, by path, such as "formData.title", so that they can be compared and stored. */
import { isRecord } from '@/lib/utils'
import { looksSame } from './merge'

export type Texts = Map<string, string>

export const isBlank = (text = 'null') => ['""', 'null', '[]', '{}'].includes(text)

/** Leaves out what can't be restored after the app was closed: files not yet uploaded, and local paths. */
function storable(_name: string, value: unknown): unknown {
  if (Array.isArray(value)) return value.filter((item) => !isRecord(item) || !item.path || item.url)
  if (!isRecord(value) || !value.url || !value.path) return value
  return { ...value, path: undefined, progress: undefined }
}

export const textOf = (value: unknown) => JSON.stringify(value, storable) ?? 'null'

export const valueOf = (text: string): unknown => JSON.parse(text) ?? undefined

export const isSameText = (one: string, other: string | undefined, hasNames = false) =>
  one === other || (other !== undefined && looksSame(valueOf(one), valueOf(other), hasNames))

/** Reads these fields of a component, or of what a form's `fields` returns. */
export function textsIn(from: object, fields: string[], omit: string[] = []): Texts {
  const texts: Texts = new Map()
  for (const field of fields) {
    if (!(field in from)) continue
    const value: unknown = Reflect.get(from, field)
    if (!isRecord(value)) texts.set(field, textOf(value))
    else
      for (const [name, one] of Object.entries(value))
        if (!omit.includes(name)) texts.set(`${field}.${name}`, textOf(one))
  }
  return texts
}

/** Puts values into a form, unless the object that contains them is missing by now. */
export function fillIn(form: object, texts: Iterable<[path: string, text: string]>): void {
  for (const [path, text] of texts) {
    const [field, name] = path.split(/\.(.*)/s)
    const holder = Reflect.get(form, field)
    const value = valueOf(text)
    if (name === undefined) Reflect.set(form, field, value)
    else if (!isRecord(holder)) continue
    // A part that was only added while editing, such as what one receiver of a task has to do.
    else if (value === undefined) delete holder[name]
    else holder[name] = value
  }
}
