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

export function requirePublisher(member: Member) {
  if (!member.nodes.includes('electronic.task/add')) refuse('没有发布任务的权限')
}

export const activeManagers = ({ school, member }: Call) =>
  ofMySchool(school.office.taskManagers, member).filter(({ isRemoved }) => !isRemoved)

function managerToChange(call: Call) {
  requirePublisher(call.member)
  return foundInMySchool(activeManagers(call), call.params.id, call.member, '负责人不存在')
}

export const taskManagers: Family = {
  'GET /Electronic.Task/indexMan': (call) => {
    requireStaff(call.member)
    return activeManagers(call).flatMap(({ id, uniquecode, name }) => {
      const person = memberOf(call.school, uniquecode)
      if (!person) return []
      return { id, uniquecode, name, memname: person.name, mobile: person.mobile, role_id: person.role_name }
    })
  },

  'GET /Electronic.Task/getManes': ({ school, member }) => {
    requirePublisher(member)
    return staffOf(school, member.school_id).map(({ uniquecode, name, mobile }) => ({
      uniquecode,
      name,
      mobile,
      text: `${name}(${mobile})`,
    }))
  },

  // Somebody who was removed comes back with their former project, unless a new one is named.
  'POST /Electronic.Task/addMan': ({ params, school, member }) => {
    requirePublisher(member)
    const codes = list(params.uniquecode)
    const staff = staffOf(school, member.school_id).map(({ uniquecode }) => uniquecode)
    if (!codes.length) refuse('负责人不能为空')
    if (codes.some((code) => !staff.includes(code))) refuse('负责人不是本校教职工')
    const name = text(params.name).trim()
    const { taskManagers } = school.office
    for (const uniquecode of codes) {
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
    manager.name = text(call.params.name).trim()
    return new Done('修改成功', manager.id)
  },

  'POST /Electronic.Task/delMan': (call) => {
    const manager = managerToChange(call)
    manager.isRemoved = true
    return new Done('删除成功', manager.id)
  },
}
