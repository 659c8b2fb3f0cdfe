import { toText } from '../utils'

const pathOf = (path: unknown) =>
  toText(path)
    .replace(/^\//, '')
    .replace(/\?[^]*$/, '')
    .replace(/\/$/, '')

/** Whether two addresses lead to the same page, ignoring their queries. */
export function isSamePath(a: unknown = '', b: unknown = ''): boolean {
  return Boolean(toText(a) && toText(b)) && pathOf(a) === pathOf(b)
}
