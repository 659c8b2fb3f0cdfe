/*
 * Builds the sample tasks and task managers of one school as nested tuples, which `seedTasks`
 * turns into records. Times come from the `past` function that is handed in, so they move with the
 * school's clock. The tasks range from a draft to finished and stopped ones, and two of them have
 * assignments that a receiver passed on. An account used as a receiver must also be under
 * `projects`, because `seedTasks` looks up its manager there and fails without one.
 */
import { SAMPLES } from '../../core/index.ts'
import type { School } from '../../core/index.ts'
import { STATUS } from '../tasks/tree.ts'
import { handedIn } from './tasks.ts'
import type { Past, TaskOffice } from './tasks.ts'

const { running, submitted, finished, returned, stopped } = STATUS
/**
 * An attachment is an address and a file name joined by a comma; the task board splits it there
 * again.
 */
const PLAN = { upattach: `${SAMPLES.office},复习计划.docx` }

export function schoolOffice(_school: School, past: Past): TaskOffice {
  const confirmed = { confirmtime: past(1, 10) }
  const started = { ...confirmed, status: running }
  // The two numbers after the texts are the days since the start and the days left. With 15 and
  // -8, `seedTasks` sets the start to 8:00 fifteen days ago and the end to 18:00 eight days ago,
  // so the hand-ins of ten and nine days ago fall in between.
  return {
    publisher: 'admin',
    projects: {
      leader: '教学管理',
      teacher: '教学管理',
      colleague: '英语教研',
      office: '教务学籍',
      gate: '',
    },
    tasks: [
      [
        '假期值班安排',
        '各处室报送值班人员名单和联系电话。',
        1,
        14,
        { status: STATUS.fresh, publishtime: 0 },
        [['office'], ['gate']],
      ],
      [
        '阶段复习计划',
        '按年级提交复习计划，写明每周的进度和检测安排。',
        2,
        1,
        { tasktype: 2, downattach: `${SAMPLES.pdf},复习卷样例.pdf` },
        [
          [
            'leader',
            started,
            [['office', handedIn(past, submitted, '八年级各科计划已汇总。', PLAN)], ['colleague']],
          ],
          ['teacher', { ...started, note: '古诗文部分已写好，现代文部分待补。' }],
          ['office', handedIn(past, finished, '教务处的检测安排见附件。', { ...PLAN, rate: 5, share: 1 })],
        ],
      ],
      [
        '校运动会筹备',
        '落实场地、器材、裁判和安全预案。',
        3,
        6,
        {},
        [
          ['teacher'],
          ['leader', handedIn(past, submitted, '裁判名单已确定，共24人。', PLAN)],
          ['gate', handedIn(past, returned, '已检查校门和看台。', { backinfo: '请补充雨天的疏散路线。' })],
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
        { status: stopped, delete_time: past(1, 11) },
        [['leader', started, [['teacher', confirmed]]]],
      ],
      [
        '家长开放日接待',
        '准备公开课和接待路线。',
        15,
        -8,
        { status: finished },
        [
          [
            'teacher',
            handedIn(past, finished, '公开课《春》，到场家长38人。', { rate: 4, finishtime: past(9, 17) }),
          ],
          [
            'leader',
            handedIn(past, finished, '接待路线和引导员已落实。', { rate: 5, finishtime: past(10, 15) }),
          ],
        ],
      ],
      [
        '研学线路踏勘',
        '因天气原因，活动另行安排。',
        20,
        -12,
        { status: stopped },
        [
          ['office', { status: stopped }],
          ['leader', { status: stopped }],
        ],
      ],
    ],
  }
}
