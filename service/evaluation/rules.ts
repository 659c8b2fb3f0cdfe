/*
 * Lists, shows and edits the written rules that belong to evaluation projects. Reading depends on
 * which units evaluate the caller, while writing requires a bureau. Changes to a stored rule go
 * through ownRule, which looks only among the rules of the caller's unit, and the fields of a form
 * are checked by ruleFields before anything is stored.
 */
import {
  Done,
  found,
  foundInMySchool,
  nextId,
  pageOf,
  refuse,
  removeRow,
  text,
  unitOf,
  whole,
} from '../core/index.ts'
import type { Call, Family, Fields } from '../core/index.ts'
import { evaluators, readableProject, requireBureau, requireEvaluator } from './access.ts'

const NO_RULE = '细则不存在'

export const electronicEvaluateRule: Family = {
  'GET /Electronic.EvaluateRule/index': (call) => {
    const { params, school } = call
    requireEvaluator(call, whole(params.school_id))
    const rows = school.evaluation.rules.filter(
      ({ school_id, evaluate, title }) =>
        school_id === whole(params.school_id) &&
        evaluate === whole(params.evaluate) &&
        title.includes(text(params.title)),
    )
    return pageOf(rows, params)
  },

  'GET /Electronic.EvaluateRule/view': (call) => {
    // Rules of other units are filtered out before the lookup, so asking for one gives the same
    // message as an id that does not exist.
    const readable = call.school.evaluation.rules.filter(({ school_id }) =>
      evaluators(call).includes(school_id),
    )
    const rule = found(readable, call.params.id, NO_RULE)
    return { ...rule, schoolname: unitOf(call.school, rule.school_id)?.name }
  },

  'POST /Electronic.EvaluateRule/add': (call) => {
    const { params, member, school } = call
    requireBureau(call)
    // Unit and author come from the member who is signed in, not from the parameters.
    const rule = {
      ...ruleFields(params),
      id: nextId(school),
      school_id: member.school_id,
      mem_id: member.mem_id,
      evaluate: readableProject(call, params.evaluate).id,
      create_time: school.clock.now(),
    }
    // New rules go to the front to keep the table sorted from newest to oldest.
    school.evaluation.rules.unshift(rule)
    return new Done('发布成功', rule.id)
  },

  'POST /Electronic.EvaluateRule/update': (call) => {
    const rule = ownRule(call, call.params.id)
    // Fields missing from the request are filled from the stored rule, so the title check also
    // passes for a partial update.
    return new Done('修改成功', Object.assign(rule, ruleFields({ ...rule, ...call.params })).id)
  },

  'POST /Electronic.EvaluateRule/delete': (call) => {
    const rule = ownRule(call, call.params.ids)
    removeRow(call.school.evaluation.rules, rule)
    return new Done('删除成功', rule.id)
  },
}

function ownRule(call: Call, id: unknown) {
  requireBureau(call)
  return foundInMySchool(call.school.evaluation.rules, id, call.member, NO_RULE)
}

const ruleFields = (params: Fields) => ({
  title: text(params.title).trim() || refuse('标题不可为空'),
  content: text(params.content),
  attach: text(params.attach),
})
