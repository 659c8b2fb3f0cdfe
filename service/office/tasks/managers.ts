/*
 * Keeps the list of people who can be given tasks, each with the name of a project. Candidates
 * come from the staff, `addMan` turns them into managers, and the other routes list, rename or
 * remove them. Removal only sets a flag: assignments refer to a manager's id, so the row has to
 * stay. Staff can read the list, but changing it takes the right to publish tasks.
 */
import {
  Done,
  foundInMySchool,
  list,
  memberOf,
  nextId,
  ofMySchool,
  refuse,
  staffOf,
  text,
} from '../../core/index.ts'
import type { Call, Family, Member } from '../../core/index.ts'
import { requireStaff } from '../checks.ts'
import { nameFor } from './tree.ts'

const HEAD_OF_UNIT = 1

export function requirePublisher(member: Member) {
  if (!member.nodes.includes('electronic.task/add')) refuse('没有发布任务的权限')
}

/** The people who can receive tasks: the unit's staff and, for a bureau, the heads of the units directly below. */
function candidatesFor({ school, member }: Call): Member[] {
  // For a school, no unit has it as its bureau, so this list is empty and only its own staff
  // remain.
  const below = [...school.bureaus, ...school.schools].filter(({ bureau }) => bureau === member.school_id)
  return [
    ...staffOf(school, member.school_id),
    ...below.flatMap(({ id }) => staffOf(school, id, HEAD_OF_UNIT)),
  ]
}

/**
 * Publishing uses this list too, so a removed manager can't be chosen for new assignments.
 */
export const activeManagers = ({ school, member }: Call) =>
  ofMySchool(school.office.taskManagers, member).filter(({ isRemoved }) => !isRemoved)

function managerToChange(call: Call) {
  requirePublisher(call.member)
  // The search covers active managers only; a removed one counts as not found and returns through
  // `addMan`.
  return foundInMySchool(activeManagers(call), call.params.id, call.member, '负责人不存在')
}

export const taskManagers: Family = {
  'GET /Electronic.Task/indexMan': (call) => {
    requireStaff(call.member)
    return activeManagers(call).flatMap(({ id, uniquecode, name, school_id }) => {
      // A manager whose member record is gone is left out of the list.
      const person = memberOf(call.school, uniquecode)
      if (!person) return []
      const { mobile, role_name } = person
      return {
        id,
        uniquecode,
        name,
        memname: nameFor(call.school, school_id, person),
        mobile,
        role_id: role_name,
      }
    })
  },

  'GET /Electronic.Task/getManes': (call) => {
    requirePublisher(call.member)
    return candidatesFor(call).map((person) => {
      const { uniquecode, name, mobile } = person
      const text = `${nameFor(call.school, call.member.school_id, person)}(${mobile})`
      return { uniquecode, name, mobile, text }
    })
  },

  // A manager who was removed returns with the same project, unless a new one is given.
  'POST /Electronic.Task/addMan': (call) => {
    const { params, school, member } = call
    requirePublisher(member)
    const codes = list(params.uniquecode)
    const candidates = candidatesFor(call).map(({ uniquecode }) => uniquecode)
    if (!codes.length) refuse('负责人不能为空')
    // One unknown code refuses the whole request before any row changes.
    if (codes.some((code) => !candidates.includes(code))) refuse('负责人不是本校教职工')
    const name = text(params.name).trim()
    const { taskManagers } = school.office
    for (const uniquecode of codes) {
      // This search includes removed managers, so a returning person keeps the old id and earlier
      // assignments still match. A code given twice finds the row added a moment before and
      // creates no second one.
      const known = ofMySchool(taskManagers, member).find((one) => one.uniquecode === uniquecode)
      if (known) Object.assign(known, { isRemoved: false, name: name || known.name })
      else
        taskManagers.push({
          id: nextId(school),
          school_id: member.school_id,
          uniquecode,
          name,
          isRemoved: false,
        })
    }
    return new Done('添加成功', codes.length)
  },

  'POST /Electronic.Task/updateMan': (call) => {
    const manager = managerToChange(call)
    // Here a blank name does clear the project, unlike in `addMan`, where it keeps the known one.
    manager.name = text(call.params.name).trim()
    return new Done('修改成功', manager.id)
  },

  'POST /Electronic.Task/delMan': (call) => {
    const manager = managerToChange(call)
    manager.isRemoved = true
    return new Done('删除成功', manager.id)
  },
}
