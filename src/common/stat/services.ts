// The statistics of repairs, the mailbox and enrolment, shared by two data centres.
import { api } from '@/lib/api'
import { empty } from '@/lib/utils'
import { rowsIn } from '../stored'
import { has, labelsOf, merged, namedBy, tally, type StatRow, type StatTab } from './ranking'
import { gradeLabels } from './window'

const REPAIR_TYPES = labelsOf([
  '水电维修',
  '办公设备',
  '网络设备',
  '教学设备',
  '软件故障',
  '基建环境',
  '其他',
])
const REPAIR_STATUSES = labelsOf(['未受理', '已受理', '维修中', '维修完', '已评价'])
const LETTER_TYPES = labelsOf(['建议', '表扬', '咨询', '投诉'], 1)

export const repairStat: StatTab = {
  name: '报修服务',
  keys: ['类型', '状态'],
  load: (params, byStatus) => api.repairStat({ ...params, status: byStatus ? 'all' : '' }),
  read: (rows: StatRow[], byStatus) =>
    byStatus
      ? { ...tally(REPAIR_STATUSES, namedBy('type', REPAIR_TYPES, rows), has('status')), mergeBy: 'type' }
      : { ...tally(REPAIR_TYPES, rows, has('type')), mergeBy: 'memid' },
}

export const suggestStat: StatTab = {
  name: '家校信箱',
  load: (params) => api.suggestStat(params),
  read: (rows: StatRow[]) => ({
    dataArr: tally(LETTER_TYPES, rows, has('type')).dataArr,
    teachArr: namedBy(
      'type',
      LETTER_TYPES,
      merged(
        rowsIn(rows).filter(({ memid }) => !empty(memid)),
        'type',
      ),
    ),
  }),
}

export const enrollStat: StatTab = {
  name: '报名服务',
  load: (params) => api.enrollStat(params),
  read: (rows: StatRow[]) => ({ ...tally(gradeLabels(), rows, has('gradeid')), mergeBy: 'memid' }),
}
