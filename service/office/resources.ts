import {
  Done,
  found,
  foundInMySchool,
  list,
  mine,
  moment,
  nextId,
  ofMySchool,
  pageOf,
  passes,
  record,
  refuse,
  removeRow,
  termAt,
  text,
  whole,
} from '../core/index.ts'
import type { Call, Family, Fields, School } from '../core/index.ts'
import { readableEvidence } from '../evaluation/access.ts'
import { courseEntries } from '../study/courses.ts'
import { isAddressed, isOnClassDay, required, requireStaff, schoolClassIds } from './checks.ts'
import { gradeAndSubject, KEYWORDS, ownPlan, visiblePlans } from './plans.ts'
import type { Resource } from './tables.ts'

/** The field for each kind of content, by its number. */
const KINDS = { 0: 'doc', 1: 'image', 2: 'audio', 3: 'video', 4: 'file', 5: 'quote', 6: 'web' } as const
const NOT_FOUND = '资源不存在'

export const coursePlanRes: Family = {
  'GET /Course.PlanRes/prepare': (call) => {
    const rows = readableResources(call).filter((resource) => matches(resource, call.params))
    return {
      rows: pageOf(rows, call.params).rows.map((row) => resourceRow(call.school, row)),
      keywords: KEYWORDS,
    }
  },

  'GET /Course.PlanRes/view': (call) => {
    const { params, school } = call
    const visible = readableResources(call)
    const rows = list(params.id).flatMap((wanted) => visible.filter(({ id }) => id === whole(wanted)))
    if (!rows.length) refuse(NOT_FOUND)
    const views = rows.map((row) => resourceRow(school, row))
    return text(params.id).includes(',') ? views : views[0]
  },

  'POST /Course.PlanRes/add': (call) => {
    const { member, school } = call
    requireStaff(member)
    const { school_id, mem_id } = member
    const resource = {
      ...resourceFields(call),
      id: nextId(school),
      school_id,
      mem_id,
      fliped: 0,
      looks: 0,
      create_time: school.clock.now(),
    }
    school.office.resources.unshift(resource)
    return new Done('添加成功', resource.id)
  },

  'POST /Course.PlanRes/update': (call) =>
    new Done('修改成功', Object.assign(ownResource(call, call.params.id), resourceFields(call)).id),

  'POST /Course.PlanRes/delete': (call) => {
    const resource = ownResource(call, call.params.ids)
    removeRow(call.school.office.resources, resource)
    return new Done('删除成功', resource.id)
  },

  // The study pages also report views of their courses' videos here.
  'POST /Course.PlanRes/look': (call) => {
    const viewed = found([...visibleResources(call), ...courseEntries(call)], call.params.id, NOT_FOUND)
    viewed.looks = (viewed.looks ?? 0) + 1
    return viewed.looks
  },
}

/** The caller's own resources, and those for the caller, unless their chapter is visible and lists them. */
function visibleResources(call: Call): Resource[] {
  const open = [0, ...visiblePlans(call).map(({ id }) => id)]
  return ofMySchool(call.school.office.resources, call.member).filter(
    ({ plan_id, gradeids, classids }) => open.includes(plan_id) && isAddressed(call, gradeids, classids),
  )
}

/** The resources that the caller can read. A bureau has none itself, but can read those submitted as evidence. */
function readableResources(call: Call): Resource[] {
  if (!call.member.level) return visibleResources(call)
  const filed = readableEvidence(call).flatMap(({ planres_ids }) => planres_ids)
  return call.school.office.resources.filter(({ id }) => filed.includes(id))
}

export function ownResource({ member, school }: Call, id: unknown): Resource {
  return mine(
    foundInMySchool(school.office.resources, id, member, NOT_FOUND),
    'mem_id',
    member,
    '只能操作自己的资源',
  )
}

function resourceRow(school: School, resource: Resource) {
  const synced = school.evaluation.evidence.find(({ planres_ids }) => planres_ids.includes(resource.id))
  return { ...resource, resourceid: synced?.id ?? 0 }
}

function matches(resource: Resource, params: Fields): boolean {
  const meets = (filter: unknown, values: string) =>
    !list(filter).length || list(values).some((value) => passes(filter, value))
  return (
    isOnClassDay(params, resource) &&
    passes(params.id, resource.id) &&
    passes(params.plan_id, resource.plan_id) &&
    passes(params.planres_ids, resource.id) &&
    passes(params.grade_id, resource.grade_id) &&
    passes(params.subject_id, resource.subject_id) &&
    meets(params.resgroup, resource.res_group) &&
    meets(params.classids, resource.classids) &&
    resource.describtion.includes(text(params.describtion))
  )
}

function resourceFields(call: Call) {
  const { params, school } = call
  const plan = whole(params.plan_id) ? ownPlan(call, params.plan_id) : undefined
  const { grade_id, subject_id } = plan ?? gradeAndSubject(params)
  const term = plan ?? (text(params.year) ? params : termAt(school.clock.now()))
  return {
    ...contents(params),
    plan_id: plan?.id ?? 0,
    title_id: plan?.title_id ?? 0,
    year: text(term.year),
    semester: whole(term.semester),
    res_group:
      list(params.res_group)
        .filter((group) => passes('1,2,3', group))
        .join() || '2',
    reskey: whole(params.reskey) || 2,
    grade_id,
    subject_id,
    gradeids: String(grade_id),
    classids: schoolClassIds(call, params.classids),
    describtion: required(params.describtion, '描述'),
    starttime: moment(params.starttime),
    endtime: moment(params.endtime),
  }
}

/** The content of a resource. Kinds that aren't selected are dropped. */
function contents(params: Fields) {
  const chosen = list(text(params.type) || '0').filter((code) => Object.hasOwn(KINDS, code))
  const fields = {
    type: chosen.join() || refuse('资源类型不存在'),
    doc: '',
    image: '',
    audio: '',
    video: '',
    file: '',
    quote: '',
    web: '',
  }
  const links = record(params.web)
  const sent: Fields = { ...params, web: Object.keys(links).length ? JSON.stringify(links) : '' }
  for (const [code, field] of Object.entries(KINDS))
    if (chosen.includes(code)) fields[field] = text(sent[field])
  return fields
}
