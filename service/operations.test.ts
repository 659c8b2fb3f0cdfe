/*
 * Checks that the app and the demo service agree on their operations. The app's tables are read as
 * text and yield pairs of name and address, which are compared with the keys of `operations`, with
 * the request fields and with the words in the app's sources. Paths are relative, so the tests
 * must run from the project's root.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { UPLOADS } from './core/rest.ts'
import { operations } from './core/routes.ts'
import { REQUEST_FIELDS } from './request-fields.ts'

/**
 * These files define the names, so the search for used names skips them; otherwise every name
 * would count as used.
 */
const TABLES = ['src/lib/api.ts', 'src/lib/api/start-up.ts']
/** Names in the app's code that are page events as well as operations. */
const NAMESAKES = ['payView']

/** Operations whose address the app doesn't contain by name, but gets from its settings. */
const UNNAMED = ['GET /Base/index', 'GET /Base/getSoftUpdate']
/** Operations that a school's service has, but that no screen uses yet, so the demo school doesn't have them. */
const UNUSED = `
  getMarketing getWxInfo getUploadUrl getDownloadUrl getopenid summaryIndex getClassmember getContact chatGroupMem
  getNote getApprover getCalendar addCalendar updateCalendar delCalendar updateSuggest addGood addFavourite getComment
  addComment getClassCircle getClassCircleView addClassGood addClassFavourite viewMessage taskView getGradeSubject
  homeworkView getLiveSeverIn getLiveUrl detailEnroll timetableitemIndex
  addSchoolOutCollect payUpdate payView bureauNoticeRelay clockinfoGetClockin kefuView lecturerAdd lessonAudit`

const read = (files: string[]) => files.map((file) => readFileSync(file, 'utf8')).join('\n')

/**
 * An entry such as `getSchool: 'GET /Unit.Member/getSchool'` gives the name and the address.
 * Entries in double quotes wouldn't be found.
 */
const named = [...read(TABLES).matchAll(/(\w+): '((?:GET|POST) [^']+)'/g)].map(([, name, operation]) => ({
  name,
  operation,
}))

test('the app names every operation of a school’s service', () => {
  const names = named.map(({ name }) => name)
  expect(
    UNUSED.trim()
      .split(/\s+/)
      .filter((name) => !names.includes(name)),
  ).toEqual([])
  // This is the opposite direction: whatever the service answers must have a name in the app.
  const answered = [...operations.keys(), ...UPLOADS].filter((operation) => !UNNAMED.includes(operation))
  expect(answered.filter((operation) => !named.some((one) => one.operation === operation))).toEqual([])
})

test('every request that writes has its fields in the table', () => {
  const writing = [...operations.keys()].filter((operation) => operation.startsWith('POST '))
  // Comparing sorted lists reports both missing and surplus entries.
  expect(Object.keys(REQUEST_FIELDS).sort()).toEqual(writing.sort())
})

test('the demo school answers every operation that the app names', () => {
  // Windows returns paths with backslashes, which would not match `TABLES`.
  const sources = readdirSync('src', { recursive: true, encoding: 'utf8' })
    .map((file) => `src/${file.replaceAll('\\', '/')}`)
    .filter((file) => /\.(ts|vue)$/.test(file) && !file.endsWith('.test.ts') && !TABLES.includes(file))
  // Only whole words count, so `getNoteList` wouldn't make `getNote` used, but a mention in a
  // comment would.
  const words = new Set(read(sources).match(/\w+/g))
  const used = named
    .filter(({ name }) => words.has(name) && !NAMESAKES.includes(name))
    .map(({ operation }) => operation)
  // If the reading or the pattern broke, `used` could be empty and the next check would pass
  // without testing anything.
  expect(used).toContain('GET /Electronic.Leave/index')
  expect(used.filter((operation) => !operations.has(operation) && !UPLOADS.includes(operation))).toEqual([])
}, 30_000)
