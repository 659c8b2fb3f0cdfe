/*
 * Joins the operations of all module families into one map, so that a call can be looked up by
 * method and path. A new family has to be imported and added to the list to be answered.
 */
import { base } from './base.ts'
import { chat } from './chat.ts'
import { courseTitle } from './course-title.ts'
import { electronicBureauNotice } from './electronic-bureau-notice.ts'
import { electronicCheck } from './electronic-check.ts'
import { electronicCircle } from './electronic-circle.ts'
import { electronicClockin } from './electronic-clockin.ts'
import { electronicEvaluate } from './electronic-evaluate.ts'
import { electronicNotice } from './electronic-notice.ts'
import { message } from './message.ts'
import type { Family, Operation } from './operation.ts'
import { unitMember } from './unit-member.ts'
import { unitSchool } from './unit-school.ts'

/** One line a module family. */
const families: Family[] = [
  base,
  chat,
  courseTitle,
  electronicBureauNotice,
  electronicCheck,
  electronicCircle,
  electronicClockin,
  electronicEvaluate,
  electronicNotice,
  message,
  unitMember,
  unitSchool,
]

/**
 * If two families had the same key, the later one in the list would silently replace the earlier.
 */
export const operations = new Map<string, Operation>(families.flatMap((family) => Object.entries(family)))
