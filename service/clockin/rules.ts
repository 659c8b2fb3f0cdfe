import { text, whole } from '../core/index.ts'
import type { Family } from '../core/index.ts'

export const electronicClockin: Family = {
  // With `memcode` the rules that a member punches under, with `uniquecode` those that one manages.
  'GET /Electronic.Clockin/index': ({ params, member, school }) => {
    const moment = whole(text(params.clocktime).split('#')[0])
    const rules = school.clockin.rules.filter((rule) => {
      if (text(params.uniquecode)) return rule.uniquecode === member.uniquecode
      const runs = !moment || (rule.starttime <= moment && (!rule.endtime || moment < rule.endtime + 86400))
      return runs && rule.mems.split(',').includes(member.uniquecode)
    })
    return { rows: rules, total: rules.length }
  },
}
