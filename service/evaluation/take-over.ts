// Creates evidence from a teacher's homework task, chapter or prepared resources.
import { escapeMarkup, list, nextId, refuse, whole } from '../core/index.ts'
import type { Call, Member, School } from '../core/index.ts'
import { classesOfTask } from '../homework/records.ts'
import type { Task } from '../homework/records.ts'
import { ownTask } from '../homework/tasks.ts'
import { ownPlan } from '../office/plans.ts'
import { ownResource } from '../office/resources.ts'
import type { Plan, Resource } from '../office/tables.ts'
import type { Evidence } from './tables.ts'

/**
 * Supplies a value for every field, so callers only spread what they know over it. The array of
 * resources is created anew in each call, so records do not share it.
 */
export function blankEvidence(school: School, { school_id, mem_id }: Member, evaluate: number): Evidence {
  return {
    ...{ id: nextId(school), school_id, mem_id, evaluate, create_time: school.clock.now() },
    ...{ title: '', content: '', attach: '', year: '', semester: 0 },
    ...{ grade_id: 0, subject_id: 0, version_id: 0, title_id: 0, plan_id: 0, planres_ids: [], homeworkid: 0 },
  }
}

/**
 * A task can go to several classes; the grade is taken from the first, or is 0 if there is none.
 * The task's content is escaped because it is placed inside markup.
 */
export function fromTask(school: School, task: Task) {
  const { id: homeworkid, title, year, semester, subjectid: subject_id, annexlist: attach } = task
  const grade_id = classesOfTask(school, task)[0]?.grade_id ?? 0
  return {
    homeworkid,
    title,
    year,
    semester,
    subject_id,
    grade_id,
    attach,
    content: `<p>${escapeMarkup(task.content)}</p>`,
  }
}

/**
 * Needs a plan or at least one resource, since the first resource supplies title and term when
 * there is no plan.
 */
export function fromLesson(plan: Plan | undefined, resources: Resource[]) {
  const { year, semester, grade_id, subject_id, title_id } = plan ?? resources[0]
  return {
    ...{ year, semester, grade_id, subject_id, title_id, plan_id: plan?.id ?? 0 },
    title: plan?.plan_name ?? resources[0].describtion,
    content: resources.map(({ describtion, doc }) => `<h3>${escapeMarkup(describtion)}</h3>${doc}`).join(''),
    planres_ids: resources.map(({ id }) => id),
  }
}

function lessonFields(call: Call) {
  const { params, school } = call
  // A chapter takes precedence over selected resources and brings all of its resources along.
  if (whole(params.plan_id)) {
    const plan = ownPlan(call, params.plan_id)
    return fromLesson(
      plan,
      school.office.resources.filter(({ plan_id }) => plan_id === plan.id),
    )
  }
  const resources = list(params.planres_ids).map((id) => ownResource(call, id))
  // The first resource decides the chapter. If no plan has its `plan_id`, the record is made from
  // the resources alone.
  const { plan_id } = resources[0] ?? refuse('未选择')
  return fromLesson(
    school.office.plans.find(({ id }) => id === plan_id),
    resources,
  )
}

/**
 * Resources without a chapter share one key whatever their ids are, so a second selection for the
 * same project updates the first record.
 */
function sourceOf({ homeworkid, plan_id, planres_ids }: Evidence): string {
  if (homeworkid) return `homework ${homeworkid}`
  if (plan_id) return `plan ${plan_id}`
  return planres_ids.length ? 'resources' : 'typed'
}

/** Creates a record for a source and a project. If there already is one, it is updated. */
export function takeOver(call: Call, evaluate: number): Evidence {
  const { params, member, school } = call
  // A homework task wins if the request names a chapter as well.
  const fields = whole(params.homeworkid)
    ? fromTask(school, ownTask(call, params.homeworkid))
    : lessonFields(call)
  const added = { ...blankEvidence(school, member, evaluate), ...fields }
  const known = school.evaluation.evidence.find(
    (one) => one.mem_id === member.mem_id && one.evaluate === evaluate && sourceOf(one) === sourceOf(added),
  )
  // Only the fields from the source are written. Id, creation time and place in the table stay, so
  // syncing twice gives no second record.
  if (known) return Object.assign(known, fields)
  school.evaluation.evidence.unshift(added)
  return added
}
