// @vitest-environment node
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { expect, test } from 'vitest'
import { currentSemester, dateText, SAMPLES, SCHOOL_ID, studentsOf, teachersOf } from '../core/index.ts'
import { useService } from '../core/testing.ts'
import { seedSchool } from '../school.ts'

/**
 * The terms expected below depend on this date, which falls in the second semester of 2025-2026.
 */
const demo = useService('2026-03-02 08:00')

test('codes are unique, and those that get scanned have 16 characters', () => {
  const { classes, members } = demo.school
  // Classes and members share one list, so a class's code that equals a member's fails too.
  const codes = [...classes.map(({ fromid }) => fromid), ...members.map(({ uniquecode }) => uniquecode)]
  expect(new Set(codes).size).toBe(codes.length)
  // Comparing with an empty list makes a failure show the wrong codes.
  expect(codes.filter((code) => /^(cls|stu)/.test(code) && code.length !== 16)).toEqual([])
})

test('classes know their heads and their size', () => {
  const { school } = demo
  for (const { id, header, headers, stunum } of school.classes) {
    // Role 5 marks a head teacher, and it must be held in this very class, not in another one.
    const heads = teachersOf(school, id).filter(({ classes }) =>
      classes.some(({ class_id, role }) => class_id === id && role === 5),
    )
    expect(headers).toEqual(heads.map(({ mem_id }) => mem_id))
    // `header` repeats the first of `headers`, or is 0 if the class has no head.
    expect([header, stunum]).toEqual([headers[0] ?? 0, studentsOf(school, id).length])
  }
  const classesOf = (account: string) => demo.member(account).classes.map(({ class_id }) => class_id)
  expect(['teacher', 'colleague', 'student'].map(classesOf)).toEqual([[14, 15], [14, 15], [14]])
})

test('a sign-in brings the term, the grades’ names and, for families too, the readers of leaves', async () => {
  expect((await demo.signIn('teacher')).data).toMatchObject({
    year: '2025-2026',
    semester: 1,
    grade_names: '七年级',
  })
  // The list must have exactly these three entries in this order. The leader is known by
  // `uniquecode`, the gate by `mem_id`.
  expect((await demo.signIn('parent')).data.sender).toMatchObject([
    { id: demo.member('leader').uniquecode },
    { id: demo.member('gate').mem_id },
    { role_id: '19', role_name: '宿管' },
  ])
})

// The rows sit on both sides of a change of term. On 1 February the new semester is moved back 28
// days to 4 January; on 31 January the old one keeps its start in August.
test.each([
  ['2026-01-31 23:59', '2025-2026', 0, '2025-08-01', '2026-01-31'],
  ['2026-02-01 00:00', '2025-2026', 1, '2026-01-04', '2026-07-31'],
  ['2026-08-01 00:00', '2026-2027', 0, '2026-07-04', '2027-01-31'],
])('on %s a semester has been running for weeks', (time, ...expected) => {
  const { year, semester, starttime, endtime } = currentSemester(seedSchool(time), SCHOOL_ID)!
  expect([year, semester, dateText(starttime), dateText(endtime)]).toEqual(expected)
})

test('a unit gets all its own semesters, or else the running term', async () => {
  // The limit of 1 is there to show that it has no effect: three rows are expected for the
  // teacher.
  const semesters = async (account: string) =>
    (await demo.as(account).get('/Unit.Semester/index', { limit: 1 })).data
  expect((await semesters('teacher')).rows).toMatchObject([
    { year: '2025-2026', semester: 1 },
    { year: '2025-2026', semester: 0 },
    { year: '2024-2025', semester: 1 },
  ])
  // With no rows, the running term stands beside the empty list.
  expect(await semesters('bureau2')).toMatchObject({ rows: [], year: '2025-2026', semester: 1 })
})

test('the sample files are served, and the PDF can be read', async () => {
  for (const address of Object.values(SAMPLES))
    expect((await fetch(demo.running.url + address)).status).toBe(200)
  // In a WAV file, bytes 8 to 11 spell "WAVE". Status 206 shows that just this part was sent.
  const part = await fetch(demo.running.url + SAMPLES.sound, { headers: { range: 'bytes=8-11' } })
  expect([part.status, await part.text()]).toEqual([206, 'WAVE'])
  // pdf.js wants a plain `Uint8Array`, and a verbosity of 0 keeps its warnings out of the test's
  // output.
  const pdf = await getDocument({ data: new Uint8Array(demo.school.files.read(SAMPLES.pdf)!), verbosity: 0 })
    .promise
  // Pages count from 1, so this is the second page.
  expect((await (await pdf.getPage(2)).getTextContent()).items[0]).toMatchObject({ str: 'Writing' })
})
