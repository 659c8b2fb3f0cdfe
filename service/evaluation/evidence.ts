/*
 * Answers the requests that list, view, add, change and delete evidence records. Reading starts
 * from the records that readableEvidence gives for the caller; askedEvidence then narrows them by
 * the search, and listPage cuts out a page and shapes its rows. A new record is either typed, with
 * its fields checked by formFields, or passed to takeOver when the request names a homework task,
 * a chapter or prepared resources. Update and delete first go through ownEvidence and then change
 * the stored object or table in place.
 */
import {
  calendar,
  Done,
  found,
  GRADES,
  list,
  memberById,
  mine,
  moment,
  pageOf,
  passes,
  refuse,
  removeRow,
  studentsOf,
  SUBJECTS,
  text,
  textOf,
  unitOf,
  whole,
} from '../core/index.ts'
import type { Call, Family, Fields, School } from '../core/index.ts'
import { classesOfTask, WORK } from '../homework/records.ts'
import { chaptersOf } from '../office/textbooks.ts'
import { readableEvidence, readableProject } from './access.ts'
import type { Evidence } from './tables.ts'
import { blankEvidence, takeOver } from './take-over.ts'

/**
 * Only the shape is checked, not that the second year follows the first. An empty year does not
 * match, so formFields refuses a form without one.
 */
const SCHOOL_YEAR = /^\d{4}-\d{4}$/

export const electronicEvaluateResource: Family = {
  'GET /Electronic.EvaluateResource/index': (call) => listPage(call, evidenceRow),

  'GET /Electronic.EvaluateResource/menuList': (call) =>
    listPage(call, (school, one) => ({
      ...evidenceRow(school, one),
      modulename: chapterOf(one)?.module_name ?? '',
      ...submissionCounts(school, one),
    })),

  'GET /Electronic.EvaluateResource/teachList': (call) => {
    // One entry per matching record, so an author appears as often as they have records. The count
    // below relies on these repeats.
    const authors = askedEvidence(call).map(({ mem_id }) => mem_id)
    // For authors 5, 7, 5 this gives 5 with a total of 2, then 7 with a total of 1. The name
    // filter runs last; a member who is not found has an empty name and passes only an empty
    // search.
    return [...new Set(authors)]
      .map((mem_id) => ({
        mem_id,
        memname: memberById(call.school, mem_id)?.name ?? '',
        total: authors.filter((author) => author === mem_id).length,
      }))
      .filter(({ memname }) => memname.includes(text(call.params.name)))
  },

  'GET /Electronic.EvaluateResource/view': (call) =>
    evidenceRow(call.school, found(readableEvidence(call), call.params.id)),

  'POST /Electronic.EvaluateResource/add': (call) => {
    const { params, member, school } = call
    // The project is looked up before the two ways part, so both store the id of the row that was
    // found and not the raw parameter.
    const evaluate = readableProject(call, params.evaluate).id
    // The mere presence of `planres_ids` leads to takeOver, even if nothing is selected. The
    // request is then refused there instead of being stored as a typed record.
    if (whole(params.homeworkid) || whole(params.plan_id) || 'planres_ids' in params)
      return new Done('同步成功', takeOver(call, evaluate).id)
    // The form's fields come last to replace the blank ones. Id, author, project and creation time
    // stay as blankEvidence set them, because formFields does not return those keys.
    const added = { ...blankEvidence(school, member, evaluate), ...formFields(params) }
    // Added at the front, since the table is kept from newest to oldest.
    school.evaluation.evidence.unshift(added)
    return new Done('提交成功', added.id)
  },

  'POST /Electronic.EvaluateResource/update': (call) => {
    const evidence = ownEvidence(call, call.params.id)
    // The stored values lie under the parameters, so a field that the request leaves out keeps its
    // value and still passes the checks. The stored record is also passed on its own, to tell
    // whether the chapter has changed.
    const fields = formFields({ ...evidence, ...call.params }, evidence)
    return new Done('修改成功', Object.assign(evidence, fields).id)
  },

  // With `id`, even if it is 0, `ids` are the prepared resources to remove from that record.
  'POST /Electronic.EvaluateResource/delete': (call) => {
    const { params, school } = call
    // `ids` has two meanings: without `id` it names the record itself, with `id` it names
    // resources inside that record.
    const evidence = ownEvidence(call, 'id' in params ? params.id : params.ids)
    const ids = list(params.ids).map(Number)
    // With resources 4, 5, 6 and `ids` 5, the record keeps 4 and 6. It stays in the table even
    // when its last resource is removed.
    if ('id' in params) evidence.planres_ids = evidence.planres_ids.filter((id) => !ids.includes(id))
    else removeRow(school.evaluation.evidence, evidence)
    return new Done('删除成功', evidence.id)
  },
}

/**
 * The id is looked up among the readable records first, and the `mem_id` of the row found is then
 * compared with the caller. Being able to read a record is therefore not enough to change it.
 */
const ownEvidence = (call: Call, id: unknown) =>
  mine(found(readableEvidence(call), id), 'mem_id', call.member)

/**
 * Takes just the four fields that identify a chapter, so it works for a stored record as well as
 * for a form that is not stored yet. The result is undefined when no chapter has this `title_id`.
 */
const chapterOf = (book: Pick<Evidence, 'grade_id' | 'subject_id' | 'semester' | 'title_id'>) =>
  chaptersOf(book).find(({ title_id }) => title_id === book.title_id)

/** The form's fields. The form for lessons has no title, so it is taken from the chapter, or from grade and subject. */
function formFields(params: Fields, stored?: Evidence) {
  // The semester becomes 1 only for the value 1; any other value, such as 2, is stored as 0.
  const book = {
    semester: Number(whole(params.semester) === 1),
    grade_id: whole(params.grade_id),
    subject_id: whole(params.subject_id),
    title_id: whole(params.title_id),
  }
  const year = text(params.year)
  if (!SCHOOL_YEAR.test(year)) refuse('学年格式2022-2023')
  // A new record counts as having had chapter 0. If the stored chapter is 12 and the form says 15,
  // the title comes from chapter 15 and the typed one is ignored; if the form says 12 again, the
  // typed title is used.
  const isNewChapter = book.title_id !== (stored?.title_id ?? 0)
  const title = isNewChapter ? chapterOf(book)?.title_name : text(params.title).trim()
  return {
    ...book,
    year,
    version_id: whole(params.version_id),
    title:
      title || textOf(GRADES, book.grade_id) + textOf(SUBJECTS, book.subject_id) || refuse('标题不可为空'),
    content: text(params.content),
    attach: text(params.attach),
  }
}

/**
 * Whether a record matches the search. A search by date contains a month or a year, and also sends its text as `title`.
 */
function isFound({ create_time, year, title }: Evidence, params: Fields): boolean {
  // The branches are tried in order and the first that applies decides alone. A search with
  // `yearmonth` therefore ignores both year and title.
  const day = calendar(create_time)
  if (text(params.yearmonth)) return params.yearmonth === `${day.year}-${day.month}`
  // Here the title is itself a date, so it must not be searched for in the titles. The year is
  // compared with the calendar year of creation, not with the school year stored in the record.
  if (moment(params.title) && whole(params.year)) return whole(params.year) === day.year
  return passes(params.year, year) && title.includes(text(params.title))
}

/**
 * The project must match exactly, while the other fields go through passes. Both the lists and the
 * totals by teacher use this search, so the same parameters select the same records for them.
 */
function askedEvidence(call: Call): Evidence[] {
  const { params } = call
  return readableEvidence(call).filter(
    (one) =>
      one.evaluate === whole(params.evaluate) &&
      (['school_id', 'mem_id', 'semester', 'grade_id', 'subject_id'] as const).every((field) =>
        passes(params[field], one[field]),
      ) &&
      isFound(one, params),
  )
}

/**
 * The page is cut before the rows are shaped, so the lookups in rowOf run only for the records
 * that are sent.
 */
function listPage(call: Call, rowOf: (school: School, one: Evidence) => object) {
  const { rows, total } = pageOf(askedEvidence(call), call.params)
  return { rows: rows.map((one) => rowOf(call.school, one)), total }
}

/**
 * Works on a copy, so the stored `planres_ids` remains an array while the app gets text: 3 and 5
 * become "3,5". An empty list becomes "0" with a chapter and stays empty without one.
 */
function evidenceRow(school: School, one: Evidence) {
  return {
    ...one,
    // Without any ids, the filter would accept all resources of the chapter, so use 0.
    planres_ids: one.planres_ids.join() || (one.plan_id ? '0' : ''),
    gradename: textOf(GRADES, one.grade_id),
    mem_code: memberById(school, one.mem_id)?.uniquecode,
    schoolname: unitOf(school, one.school_id)?.name,
  }
}

/** For a homework task, how many students in each class had to submit it, and how many did. */
function submissionCounts(school: School, { homeworkid }: Evidence) {
  // A record that did not come from a homework task finds none here. It then gets an empty list
  // and a total of 0.
  const task = school.homework.tasks.find(({ id }) => id === homeworkid)
  const classes = task ? classesOfTask(school, task) : []
  const works = school.homework.submissions.filter(
    (work) => work.homeworkid === homeworkid && work.status !== WORK.opened,
  )
  // `student` has one count per class, in the order of the classes, but `total` is a single number
  // for them together: classes of 30 and 32 students give 62.
  return {
    student: classes.map(({ id }) => ({ total: works.filter(({ classid }) => classid === id).length })),
    total: classes.flatMap(({ id }) => studentsOf(school, id)).length,
  }
}
