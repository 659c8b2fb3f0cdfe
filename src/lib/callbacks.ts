import { toText } from './coerce'
import { empty, isRecord, type Row } from './utils'

/** The error of a failed platform call. */
interface ErrorRecord {
  errMsg: string
  msg?: string
  data?: unknown
}

/** Converts a function that reports through `success` and `fail` callbacks into one that returns a promise. */
export function promisify<T = unknown>(
  fn: (options: Row, ...rest: unknown[]) => unknown,
  successKeys: string | string[] = 'success',
  failKeys: string | string[] = 'fail',
): (options?: object, ...rest: unknown[]) => Promise<T> {
  const callbacks = (keys: string | string[], callback: unknown): Row =>
    Object.fromEntries(
      toText(keys)
        .split(',')
        .map((key) => [key, callback]),
    )
  return (options, ...rest) =>
    new Promise<T>((resolve, reject) => {
      fn({ ...options, ...callbacks(successKeys, resolve), ...callbacks(failKeys, reject) }, ...rest)
    })
}

/** Creates the error of a failed call. Empty parts are left out. */
export function retMsg(message?: unknown, data?: unknown, kind = 'fail'): ErrorRecord {
  const record: ErrorRecord = { errMsg: empty(kind) ? 'fail' : kind }
  if (!empty(message)) record.msg = toText(message)
  if (!empty(data)) record.data = data
  return record
}

/** The names of a function's parameters, as far as its source code shows them. */
export function retFnParameter(fn: unknown): string[] | undefined {
  if (typeof fn !== 'function') return isRecord(fn) ? [] : undefined
  const source = toText(fn).replace(/\/\*[\s\S]*?\*\/|\/\/.*|(['"`])(?:\\.|(?!\1)[^\\])*\1/g, '')
  const bare = /^(?:async\s+)?([\w$]+)\s*=>/.exec(source)
  if (bare) return [bare[1]]
  const parameters = ['']
  let depth = 0
  for (const character of source.slice(source.indexOf('('))) {
    if ('([{'.includes(character)) depth++
    else if (')]}'.includes(character)) depth--
    else if (depth === 1 && character === ',') parameters.push('')
    else if (depth === 1) parameters[parameters.length - 1] += character
    if (depth === 0) break
  }
  return parameters.map((parameter) => parameter.split('=')[0].replace('...', '').trim()).filter(Boolean)
}
