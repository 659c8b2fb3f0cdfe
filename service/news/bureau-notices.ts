import { refuse, whole } from '../core/index.ts'
import type { Family } from '../core/index.ts'
import { latest } from './boards.ts'

export const electronicBureauNotice: Family = {
  // A district's bureau also reads what the city's bureau tells those below it.
  'GET /Electronic.BureauNotice/index': ({ params, school, member }) => {
    if (!member.level) refuse('没有权限查看')
    const depart = whole(params.depart)
    const own = school.news.bureauNotices.filter(
      ({ school_id, scope, level }) => school_id === member.school_id || (scope > 0 && level < member.level!),
    )
    return {
      types: school.departments
        .filter(({ unit_id }) => unit_id === member.school_id)
        .map(({ id, username, avatar }) => ({ id, name: username, avatar })),
      ...latest(depart ? own.filter((notice) => notice.depart === depart) : own, params),
    }
  },
}
