import { has, labelsOf, shares, tally, type Label, type StatRow, type StatTab } from '@/common/stat/ranking'
import { enrollStat, repairStat, suggestStat } from '@/common/stat/services'
import { stageLabels } from '@/common/stat/window'
import { api } from '@/lib/api'
import { empty } from '@/lib/utils'

const NOTICE_TYPES = labelsOf(['班级通知', '年级通知', '全校通知', '教学通知'])
const NO_STAGE = { key: '', name: '其它' }

const isInStage = (row: StatRow, stage: Label) =>
  stage.key ? shares('grade_ids')(row, stage) : empty(row.grade_ids)

const jobStat: StatTab = {
  name: '工作日志',
  load: (params) => api.jobStat(params),
  read: (rows: StatRow[]) => tally([...stageLabels(), NO_STAGE], rows, isInStage),
}

const classnoticeStat: StatTab = {
  name: '班校通知',
  load: (params) => api.classnoticeStat(params),
  read: (rows: StatRow[]) => ({ ...tally(NOTICE_TYPES, rows, has('type')), mergeBy: 'memcode' }),
}

export const TABS = [jobStat, classnoticeStat, repairStat, suggestStat, enrollStat]
