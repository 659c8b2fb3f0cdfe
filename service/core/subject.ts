import type { School } from '../school.ts'
import type { CommonTables } from '../seed/index.ts'
import type { Family, OpenCall } from './operation.ts'
import type { ReadRule } from './readers.ts'

/**
 * HTML pages outside the app, by method and path, such as `'GET /docs/teacher'`. `params` are the values of the query.
 */
export type Pages = Record<`${'GET' | 'POST'} /${string}`, (call: OpenCall) => string>

type Key<Tables> = keyof Tables & string

/** What the folder of a subject exports: `export const leave: Subject<LeaveTables> = …` */
export interface Subject<Tables = undefined> {
  /** Creates the subject's tables. It can read other subjects' tables, and add rows to the common ones. */
  seed?: (school: School) => Tables
  operations: Family[]
  pages?: Pages
  /**
   * Who can read a table, besides the people named in its rows: `{ finds: ownSchool }`. A record inside a row that
   * names other people, such as 'leaves.extension.ccer', needs its own entry. `privacy.test.ts` checks the operations
   * against this.
   */
  readers?: Partial<Record<Key<Tables> | `${Key<Tables>}.${string}`, ReadRule>>
}

/**
 * Creates all subjects' tables. If a seed reads another table, that one is created first, so the order doesn't matter.
 */
export function seedSubjects(common: CommonTables, subjects: Record<string, Subject<unknown>>): School {
  const school = common as School
  for (const [key, { seed }] of Object.entries(subjects)) {
    if (key in school) throw new Error(`The subject "${key}" has the name of a common table`)
    let isSeeding = false
    const get = () => {
      if (isSeeding) throw new Error(`The seed of "${key}" depends on itself`)
      isSeeding = true
      const value = seed?.(school)
      Object.defineProperty(school, key, { value, writable: true })
      return value
    }
    Object.defineProperty(school, key, { get, configurable: true, enumerable: true })
  }
  for (const key of Object.keys(subjects)) Reflect.get(school, key)
  return school
}

/** Merges operations or pages. Throws if a name occurs twice. */
export function byName<Handler>(tables: Record<string, Handler>[]): Map<string, Handler> {
  const handlers = new Map<string, Handler>()
  for (const [name, handler] of tables.flatMap((table) => Object.entries(table))) {
    if (handlers.has(name)) throw new Error(`"${name}" is answered twice`)
    handlers.set(name, handler)
  }
  return handlers
}
