/*
 * Bundles the class tools into one object: the seed function, nine families of operations, and a
 * reader rule for each of two tables.
 */
import { everybody, ownClass } from '../core/index.ts'
import type { Subject } from '../core/index.ts'
import { classes } from './classes.ts'
import { countdays } from './countdays.ts'
import { importing } from './import.ts'
import { joining } from './joining.ts'
import { members } from './members.ts'
import { passwords } from './passwords.ts'
import { registration } from './registration.ts'
import { reports } from './reports.ts'
import { seedClassTools } from './seed.ts'
import { semesters } from './semesters.ts'
import type { ClassTables } from './tables.ts'

/**
 * A new family has to be added to `operations` to become part of this object; importing it isn't
 * enough.
 */
export const classTools: Subject<ClassTables> = {
  seed: seedClassTools,
  operations: [classes, joining, members, registration, importing, reports, passwords, semesters, countdays],
  readers: { countdays: ownClass, enrollWindows: everybody },
}
