import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'

export function write(path: string, content: string | Buffer): void {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, content)
}

export const writeJson = (path: string, value: object) => write(path, `${JSON.stringify(value, null, 2)}\n`)

/** Replaces text in a file, and throws if it isn't found: a newer Capacitor may have changed its template. */
export function edit(path: string, changes: [find: string | RegExp, replacement: string][]): void {
  let text = readFileSync(path, 'utf8')
  for (const [find, replacement] of changes) {
    const isThere = typeof find === 'string' ? text.includes(find) : text.search(find) >= 0
    if (!isThere) throw new Error(`${path} lacks ${find}: scripts/shell/ doesn't fit this Capacitor.`)
    text = text.replace(find, replacement)
  }
  write(path, text)
}

/** Reads a file from `scripts/shell/`. */
export const source = (path: string) => readFileSync(`scripts/shell/${path}`)
