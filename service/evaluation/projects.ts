/*
 * Lists a bureau's evaluation projects and lets the bureau add, change and delete the items under
 * them. Projects, sub-projects and items share one table and are linked by `pid`, which is 0 at
 * the top. Changes pass through ownProject, which requires a bureau and then looks for the row
 * within the caller's own unit.
 */
import { Done, foundInMySchool, nextId, passes, refuse, removeRow, text, whole } from '../core/index.ts'
import type { Call, Family, Fields } from '../core/index.ts'
import { NO_PROJECT, readableEvidence, requireBureau, requireEvaluator } from './access.ts'
import type { Evaluation } from './tables.ts'

export const electronicEvaluate: Family = {
  // A bureau's projects with their sub-projects or, with `pid`, the items of a project or sub-project.
  'GET /Electronic.Evaluate/index': (call) => {
    const { params, school } = call
    const [unit, parent] = [whole(params.school_id), whole(params.pid)]
    requireEvaluator(call, unit)
    const ofUnit = school.evaluation.projects.filter(({ school_id }) => school_id === unit)
    // Without `pid` the top projects are returned, each with its sub-projects in `sub`. With `pid`
    // only items pass, so sub-projects are left out there.
    const rows = ofUnit
      .filter(({ pid, isItem, type }) => pid === parent && (!parent || isItem) && passes(params.type, type))
      .map((row) => ({ ...row, sub: ofUnit.filter(({ pid, isItem }) => pid === row.id && !isItem) }))
    // Both numbers count what is attached to the parent itself, not to the items below it.
    return {
      rows,
      total: rows.length,
      resourcenum: readableEvidence(call).filter(({ evaluate }) => evaluate === parent).length,
      rulenum: school.evaluation.rules.filter(
        ({ evaluate, school_id }) => evaluate === parent && school_id === unit,
      ).length,
    }
  },

  'POST /Electronic.Evaluate/add': (call) => {
    const { id: pid, school_id, type, isItem } = ownProject(call, call.params.pid)
    // An item is the lowest level and cannot be a parent.
    if (isItem) refuse(NO_PROJECT)
    // Unit and type are copied from the parent, so the item cannot end up in another bureau's
    // list.
    const item = {
      ...itemFields(call.params),
      id: nextId(call.school),
      pid,
      school_id,
      type,
      icon: '',
      color: '',
      isItem: true,
    }
    call.school.evaluation.projects.push(item)
    return new Done('添加成功', item.id)
  },

  'POST /Electronic.Evaluate/update': (call) => {
    const item = ownItem(call, call.params.id)
    return new Done('修改成功', Object.assign(item, itemFields({ ...item, ...call.params })).id)
  },

  'POST /Electronic.Evaluate/delete': (call) => {
    const tables = call.school.evaluation
    const item = ownItem(call, call.params.ids)
    // Evidence by any author blocks the deletion, whereas rules of the item are deleted along with
    // it.
    if (tables.evidence.some(({ evaluate }) => evaluate === item.id)) refuse('该项目下已有材料，不能删除')
    removeRow(tables.projects, item)
    tables.rules = tables.rules.filter(({ evaluate }) => evaluate !== item.id)
    return new Done('删除成功', item.id)
  },
}

function ownProject(call: Call, id: unknown): Evaluation {
  requireBureau(call)
  return foundInMySchool(call.school.evaluation.projects, id, call.member, '只能操作本单位的评价项目')
}

function ownItem(call: Call, id: unknown): Evaluation {
  const item = ownProject(call, id)
  return item.isItem ? item : refuse(NO_PROJECT)
}

/**
 * A score of 0 is refused just like a missing one, because both are falsy.
 */
const itemFields = (params: Fields) => ({
  name: text(params.name).trim() || refuse('标题不可为空'),
  scores: whole(params.scores) || refuse('分数不可为空'),
})
