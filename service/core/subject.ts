import type { School } from '../school.ts'
import type { CommonTables } from '../seed/index.ts'
import type { Family, OpenCall } from './operation.ts'
import type { ReadRule } from './readers.ts'

/** HTML pages outside the app, by method and path: `'GET /docs/teacher'`. Their `params` are the query's. */
export type Pages = Record<`${'GET' | 'POST'} /${string}`, (call: OpenCall) => string>

type Key<Tables> = keyof Tables & string

/** What a folder of the service brings: `export const leave: Subject<LeaveTables> = …` */
export interface Subject<Tables = undefined> {
  /** Makes the subject's tables. It may read other subjects' tables, and add to the common ones. */
  seed?: (school: School) => Tables
  operations: Family[]
  pages?: Pages
  /**
   * Who reads a table besides the people whom its rows name: `{ finds: ownSchool }`. A record in a row that names
   * others, such as 'leaves.extension.ccer', takes a line of its own. `privacy.test.ts` holds the operations to it.
   */
  readers?: Partial<Record<Key<Tables> | `${Key<Tables>}.${string}`, ReadRule>>
}

/** Gives each subject its key. A table that a seed reads is seeded first, so the subjects' order doesn't matter. */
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

/** Merges operations or pages into one table; a name that comes twice is an error. */
export function byName<Handler>(tables: Record<string, Handler>[]): Map<string, Handler> {
  const handlers = new Map<string, Handler>()
  for (const [name, handler] of tables.flatMap((table) => Object.entries(table))) {
    if (handlers.has(name)) throw new Error(`"${name}" is answered twice`)
    handlers.set(name, handler)
  }
  return handlers
}
