/*
 * Defines two statistics tabs, each pairing a request with a reader that turns the reply into
 * ranking data. The first builds its figures directly from the reply's rows. The second tallies
 * rows by topic type, and takes the labels for these from the user's dictionary at the moment the
 * reply is read.
 */
import {
  countOf,
  has,
  namedBy,
  NO_FIGURES,
  shares,
  STAGE_KEY,
  tally,
  type Label,
  type StatRow,
  type StatTab,
} from '@/common/stat/ranking'
import { gradeLabels } from '@/common/stat/window'
import { rowsIn } from '@/common/stored'
import { api } from '@/lib/api'
import { toText } from '@/lib/utils'
import { state, type Loose } from '@/store'

interface PlanFigures {
  stat?: { gradeid?: Loose; gradename?: string; subjectid?: Loose; subjectname?: string; total?: Loose }[]
  teach?: StatRow[]
}

const TOPIC_GROUPS = ['今日专题类型', '今日评论类型']

const planStat: StatTab = {
  name: '今日课堂',
  keys: [STAGE_KEY, '学科'],
  countsUse: true,
  load: (params, bySubject) => api.planStat({ ...params, subject_id: bySubject ? 'all' : '' }),
  read({ stat, teach }: PlanFigures) {
    if (!stat?.length) return NO_FIGURES
    // The reader isn't told which grouping was requested, so the first row decides for all: with a
    // subjectid, keys, names and shares go by subject, otherwise by grade.
    const bySubject = Boolean(stat[0].subjectid)
    return {
      dataArr: stat.map((row) => ({
        key: toText(bySubject ? row.subjectid : row.gradeid),
        name: toText(bySubject ? row.subjectname : row.gradename),
        value: countOf(row.total),
      })),
      teachArr: rowsIn(teach),
      belongs: shares(bySubject ? 'subject_ids' : 'grade_ids'),
    }
  },
}

/**
 * Without a dictionary there are no labels, so the tally gets an empty list.
 */
function topicTypes(): Label[] {
  return (state.vuex_user.dictionary ?? [])
    .filter(({ datagroup }) => TOPIC_GROUPS.includes(toText(datagroup)))
    .map(({ id, datavalue }) => ({ key: toText(id), name: toText(datavalue) }))
}

const todayStat: StatTab = {
  name: '专题训练',
  load: (params) => api.todayStat(params),
  read: (rows: StatRow[]) => ({
    ...tally(topicTypes(), namedBy('gradeid', gradeLabels(), rows), has('type')),
    mergeBy: 'gradeid',
  }),
}

export const TABS = [planStat, todayStat]
