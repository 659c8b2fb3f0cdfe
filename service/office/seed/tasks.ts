import { DAY, HOUR, named, nextId, SAMPLES, SCHOOL_ID, startOfDay } from '../../core/index.ts'
import type { School } from '../../core/index.ts'
import { BLANK_TASK, STATUS } from '../tasks/tree.ts'
import type { Task } from '../tasks/tree.ts'
import { paragraphs } from './html.ts'

const { running, submitted, finished, returned, stopped } = STATUS
const PROJECTS = { leader: '教学管理', teacher: '教学管理', office: '教务学籍', gate: '' }

type Account = keyof typeof PROJECTS
type Share = [receiver: Account, fields?: Partial<Task>, below?: Share[]]
type Draft = [title: string, insist: string, daysAgo: number, daysLeft: number, Partial<Task>, Share[]]

export function seedTasks(school: School) {
  const now = school.clock.now()
  const codeOf = (account: string) => named(school, account).uniquecode
  const taskManagers = Object.entries(PROJECTS).map(([account, name]) => ({
    id: nextId(school),
    school_id: SCHOOL_ID,
    uniquecode: codeOf(account),
    name,
    isRemoved: false,
  }))
  const tasks: Task[] = []
  const add = (create_time: number, fields: Partial<Task>, shares: Share[]) => {
    const id = nextId(school)
    tasks.push({ ...BLANK_TASK, id, school_id: SCHOOL_ID, create_time, ...fields })
    for (const [account, own, below = []] of shares) {
      const tasker = taskManagers[Object.keys(PROJECTS).indexOf(account)].id
      const handedOn = below.length && {
        publisher: codeOf(account),
        publishtime: create_time + HOUR,
        dstatus: running,
      }
      add(create_time, { pid: id, tasker, ...handedOn, ...own }, below)
    }
  }
  for (const [title, insist, daysAgo, daysLeft, fields, shares] of drafts(now)) {
    const starttime = startOfDay(now) - daysAgo * DAY + 8 * HOUR
    const endtime = startOfDay(now) + daysLeft * DAY + 18 * HOUR
    const publisher = codeOf('admin')
    const common = { title, insist: paragraphs(insist), tasktype: 1, status: running, publisher }
    add(starttime, { ...common, publishtime: starttime, starttime, endtime, ...fields }, shares)
  }
  return { tasks, taskManagers }
}

function drafts(now: number): Draft[] {
  const confirmed = { confirmtime: now - 20 * HOUR }
  const started = { ...confirmed, status: running }
  const work = (status: number, note: string, more: Partial<Task> = {}) => ({
    ...confirmed,
    status,
    note,
    finishtime: now - 3 * HOUR,
    ...more,
  })
  const plan = { upattach: `${SAMPLES.office},复习计划.docx` }
  return [
    [
      '寒假值班安排',
      '各处室报送值班人员名单和联系电话。',
      1,
      14,
      { status: STATUS.fresh, publishtime: 0 },
      [['office'], ['gate']],
    ],
    [
      '期中复习计划',
      '按年级提交复习计划，写明每周的进度和检测安排。',
      2,
      1,
      { tasktype: 2, downattach: `${SAMPLES.pdf},复习卷样例.pdf` },
      [
        ['leader', started, [['office', work(submitted, '八年级各科计划已汇总。', plan)], ['gate']]],
        ['teacher', { ...started, note: '古诗文部分已写好，现代文部分待补。' }],
        ['office', work(finished, '教务处的检测安排见附件。', { ...plan, rate: 5, share: 1 })],
      ],
    ],
    [
      '秋季运动会筹备',
      '落实场地、器材、裁判和安全预案。',
      3,
      6,
      {},
      [
        ['teacher'],
        ['leader', work(submitted, '裁判名单已确定，共24人。', plan)],
        ['gate', work(returned, '已检查校门和看台。', { backinfo: '请补充雨天的疏散路线。' })],
        ['office', { ...confirmed, status: stopped }],
      ],
    ],
    [
      '消防通道专项检查',
      '逐层检查疏散通道和应急照明，拍照上报。',
      6,
      -1,
      { tasktype: 3 },
      [['gate', confirmed], ['leader']],
    ],
    [
      '校本教材征订',
      '统计各年级的征订数量。',
      9,
      5,
      { status: stopped, delete_time: now - DAY },
      [['leader', started, [['teacher', confirmed]]]],
    ],
    [
      '家长开放日接待',
      '准备公开课和接待路线。',
      15,
      -8,
      { status: finished },
      [
        ['teacher', work(finished, '公开课《春》，到场家长38人。', { rate: 4, finishtime: now - 9 * DAY })],
        ['leader', work(finished, '接待路线和引导员已落实。', { rate: 5, finishtime: now - 10 * DAY })],
      ],
    ],
    [
      '春游线路踏勘',
      '因天气原因，活动另行安排。',
      20,
      -12,
      { status: stopped },
      [
        ['office', { status: stopped }],
        ['leader', { status: stopped }],
      ],
    ],
  ]
}
