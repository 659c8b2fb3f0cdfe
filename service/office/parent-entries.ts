// What parents leave on the day of their child's class: a like, and a suggestion that staff can read.
import {
  childrenOf,
  classCode,
  dateText,
  Done,
  guardiansOf,
  isStaff,
  moment,
  named,
  refuse,
  studentsOf,
  text,
} from '../core/index.ts'
import type { Call, Family, School } from '../core/index.ts'
import { required } from './checks.ts'
import type { ParentEntry } from './tables.ts'

export const courseParentes: Family = {
  'POST /Course.Parentes/addGood': (call) => {
    const entry = ownEntry(call)
    if (entry.isLiked) refuse('您已经点过赞了')
    entry.isLiked = true
    return new Done('点赞成功', likes(entriesOfDay(call)))
  },

  'POST /Course.Parentes/addSuggest': (call) => {
    const suggest = required(call.params.suggest, '建议')
    ownEntry(call).suggest = suggest
    return new Done('提交成功', suggest)
  },
}

/** The day's entries, each with the number of likes. Parents read no suggestion but their own. */
export function parentes(call: Call) {
  const entries = entriesOfDay(call)
  return entries.map(({ suggester, suggest }) => ({
    suggester,
    suggest: isStaff(call.member) || suggester === call.member.uniquecode ? suggest : '',
    hits: likes(entries),
  }))
}

export function seedParentEntries(school: School): ParentEntry[] {
  const { class_id } = named(school, 'teacher').classes[0]
  const own = named(school, 'parent').uniquecode
  const classmates = guardiansOf(school, studentsOf(school, class_id)).filter(
    ({ uniquecode }) => uniquecode !== own,
  )
  return classmates.slice(0, 7).map(({ uniquecode: suggester }, at) => ({
    classcode: classCode(class_id),
    date: dateText(school.clock.now()),
    suggester,
    isLiked: true,
    suggest: at ? '' : '希望微课可以多保留几天，方便孩子复习。',
  }))
}

const likes = (entries: ParentEntry[]) => entries.filter(({ isLiked }) => isLiked).length

function entriesOfDay({ params, school }: Call): ParentEntry[] {
  const date = dateText(moment(params.date))
  return school.office.parentEntries.filter(
    (entry) => entry.date === date && entry.classcode === text(params.classcode),
  )
}

function ownEntry(call: Call): ParentEntry {
  const { member, params, school } = call
  const known = entriesOfDay(call).find(({ suggester }) => suggester === member.uniquecode)
  if (known) return known
  const schoolClass = school.classes.find(({ fromid }) => fromid === text(params.classcode))
  const isParent = childrenOf(school, member).some(({ classes }) =>
    classes.some(({ class_id }) => class_id === schoolClass?.id),
  )
  if (!isParent) refuse('仅限本班家长')
  const added = {
    classcode: text(params.classcode),
    date: dateText(moment(params.date) || refuse('日期不能为空')),
    suggester: member.uniquecode,
    isLiked: false,
    suggest: '',
  }
  school.office.parentEntries.push(added)
  return added
}
