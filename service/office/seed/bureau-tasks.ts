// Tasks from the education bureaus to their sections and schools, with the submissions.
import { scene, staffOf } from '../../core/index.ts'
import type { School } from '../../core/index.ts'
import { STATUS } from '../tasks/tree.ts'
import { handedIn } from './tasks.ts'
import type { Past, TaskOffice } from './tasks.ts'

const { fresh, running, submitted, finished, returned, stopped } = STATUS
const HEAD = 1

const photo = (name: string, title: string) => `${scene(name)},${title}.jpg`

function headOf(school: School, name: string): string {
  const { id } = school.schools.find((unit) => unit.name === name)!
  return staffOf(school, id, HEAD)[0].uniquecode
}

function clerkOf(school: School, name: string): string {
  const { id, unit_id } = school.departments.find(({ username }) => username === name)!
  return staffOf(school, unit_id).find(({ depart_id }) => depart_id === String(id))!.uniquecode
}

export function cityOffice(school: School, past: Past): TaskOffice {
  const [chenguang, songling, wangjiang] = ['晨光初级中学', '松岭高级中学', '望江路小学'].map((name) =>
    headOf(school, name),
  )
  const [second, nursery] = ['临溪第二小学', '小杉树幼儿园'].map((name) => headOf(school, name))
  const [personnel, finance, teaching] = ['人事科', '计财科', '基础教育科'].map((name) =>
    clerkOf(school, name),
  )
  const confirmed = { confirmtime: past(1, 10) }
  const started = { ...confirmed, status: running }
  return {
    publisher: 'bureau',
    projects: {
      [personnel]: '科室',
      [finance]: '科室',
      [teaching]: '科室',
      admin: '学校',
      [chenguang]: '学校',
      [songling]: '学校',
      [wangjiang]: '学校',
      bureau2: '县区',
    },
    tasks: [
      [
        '研学实践基地推荐',
        '每校推荐两处基地，附联系人、路程和安全评估。',
        0,
        12,
        { status: fresh, publishtime: 0 },
        [[teaching], ['admin'], [chenguang]],
      ],
      [
        '校园安全隐患排查',
        '逐栋检查校舍、食堂、实验室和消防设施，列出隐患、责任人和整改期限，附现场照片。',
        3,
        4,
        { tasktype: 2 },
        [
          [
            'admin',
            handedIn(past, submitted, '检查6栋楼，发现隐患5处，已整改4处，操场护栏本周五前修好。', {
              upattach: [photo('campus', '教学楼外墙'), photo('track', '操场护栏')].join('|'),
            }),
          ],
          [
            chenguang,
            handedIn(past, finished, '食堂、宿舍和实验室各查一遍，3处隐患当天整改。', {
              upattach: photo('science', '实验室药品柜'),
              rate: 5,
              share: 1,
            }),
          ],
          [songling, handedIn(past, returned, '已全部检查。', { backinfo: '请写明每处隐患的整改期限。' })],
          [wangjiang],
          [
            'bureau2',
            started,
            [
              [
                second,
                handedIn(past, submitted, '更换应急灯4盏，清理楼道杂物。', {
                  upattach: photo('library', '二楼通道'),
                }),
              ],
              [nursery, confirmed],
            ],
          ],
        ],
      ],
      [
        '阅读素养监测组织',
        '确定监测班级、监考老师和试卷保管地点，监测前一天完成考场布置。',
        1,
        9,
        {},
        [['admin'], [wangjiang, started], [teaching, { ...started, note: '抽样名单已发各校。' }]],
      ],
      [
        '教师培训学时核对',
        '核对本年度培训学时，不足72学时的列出名单。',
        8,
        -1,
        { tasktype: 3 },
        [
          [personnel, handedIn(past, submitted, '市直学校共核对412人，不足学时的17人。')],
          [songling, started],
        ],
      ],
      [
        '校服采购情况摸底',
        '填报供应商、价格和家长满意度。',
        18,
        -9,
        { status: finished },
        [
          [
            'admin',
            handedIn(past, finished, '两季校服共三套，家长满意度96%。', {
              rate: 5,
              finishtime: past(11, 15),
            }),
          ],
          [finance, handedIn(past, finished, '各校价格已汇总。', { rate: 4, finishtime: past(10, 17) })],
        ],
      ],
      [
        '户外拓展活动报名',
        '因场地维修，活动取消。',
        25,
        -15,
        { status: stopped },
        [
          [chenguang, { status: stopped }],
          [songling, { status: stopped }],
        ],
      ],
    ],
  }
}

export function districtOffice(school: School, past: Past): TaskOffice {
  const [second, nursery] = ['临溪第二小学', '小杉树幼儿园'].map((name) => headOf(school, name))
  return {
    publisher: 'bureau2',
    projects: { [second]: '小学', [nursery]: '幼儿园' },
    tasks: [
      [
        '午餐食谱公示检查',
        '每周一公示带量食谱，上传公示栏照片。',
        2,
        5,
        {},
        [
          [
            second,
            handedIn(past, submitted, '本周食谱已在校门口和班级群公示。', {
              upattach: photo('openday', '食谱公示栏'),
            }),
          ],
          [nursery, { confirmtime: past(1, 14), status: running }],
        ],
      ],
      [
        '放学时段护学岗设置',
        '校门口两侧各设一个护学岗，报送值守名单。',
        14,
        -6,
        { status: finished },
        [
          [
            second,
            handedIn(past, finished, '家长志愿者32人，按周轮值。', { rate: 5, finishtime: past(8, 16) }),
          ],
          [
            nursery,
            handedIn(past, finished, '每天三名老师值守到17:30。', { rate: 4, finishtime: past(7, 11) }),
          ],
        ],
      ],
    ],
  }
}
