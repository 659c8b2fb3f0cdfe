import { Done, found, list, nextId, refuse, unitOf, whole } from '../core/index.ts'
import type { Call, Family } from '../core/index.ts'
import { ownTask } from '../homework/tasks.ts'
import { ownPlan } from '../office/plans.ts'
import { ownResource } from '../office/resources.ts'

/** What a teacher has handed to an evaluation project: a chapter, with some of its resources. */
export interface Evidence {
  id: number
  school_id: number
  mem_id: number
  /** the project's id */
  evaluate: number
  /** 0 for resources without a chapter */
  plan_id: number
  planres_ids: number[]
  /** a homework task, in place of chapter and resources */
  homeworkid?: number
  create_time: number
}

export const electronicEvaluateResource: Family = {
  'POST /Electronic.EvaluateResource/add': (call) => {
    const { params, member, school } = call
    const units = [member.school_id, unitOf(school, member.school_id)?.bureau]
    const projects = school.evaluation.projects.filter(({ school_id }) => units.includes(school_id))
    const evaluate = found(projects, params.evaluate, '评价项目不存在').id
    return new Done('同步成功', (params.homeworkid ? syncHomework : syncLesson)(call, evaluate).id)
  },
}

function syncHomework(call: Call, evaluate: number): Evidence {
  const { params, member, school } = call
  const homeworkid = ownTask(call, params.homeworkid).id
  const known = school.evaluation.evidence.find(
    (one) => one.homeworkid === homeworkid && one.evaluate === evaluate,
  )
  if (known) return known
  const { school_id, mem_id } = member
  const added = {
    id: nextId(school),
    school_id,
    mem_id,
    evaluate,
    plan_id: 0,
    planres_ids: [],
    homeworkid,
    create_time: school.clock.now(),
  }
  school.evaluation.evidence.unshift(added)
  return added
}

/** One record a chapter and project; syncing again replaces its resources. */
function syncLesson(call: Call, evaluate: number): Evidence {
  const { params, member, school } = call
  const { school_id, mem_id } = member
  const resources = whole(params.plan_id)
    ? school.office.resources.filter(({ plan_id }) => plan_id === ownPlan(call, params.plan_id).id)
    : list(params.planres_ids).map((id) => ownResource(call, id))
  const plan_id = whole(params.plan_id)
    ? ownPlan(call, params.plan_id).id
    : (resources[0] ?? refuse('未选择')).plan_id
  const planres_ids = resources.map(({ id }) => id)
  const known = school.evaluation.evidence.find(
    (one) => one.mem_id === mem_id && one.evaluate === evaluate && one.plan_id === plan_id && !one.homeworkid,
  )
  if (known) return Object.assign(known, { planres_ids })
  const added = {
    id: nextId(school),
    school_id,
    mem_id,
    evaluate,
    plan_id,
    planres_ids,
    create_time: school.clock.now(),
  }
  school.evaluation.evidence.unshift(added)
  return added
}
