/*
 * Builds the starting repair tables: sample reports in various stages, and the types of repair
 * each worker does. Short drafts name the reporter by account and give the age in hours; they are
 * then expanded into full reports with ids, school and creation time. The accounts must already
 * exist in the school, because their member and school ids are read here.
 */
import { hoursAgo, named, nextId } from '../core/index.ts'
import type { School } from '../core/index.ts'
import { STATUS, UNHANDLED } from './reports.ts'
import type { RepairTables, Report } from './reports.ts'

const { accepted, repairing, repaired, rated } = STATUS

/**
 * The last item holds what differs from an unhandled report; without it the report is new.
 */
type Draft = [reporter: string, age: number, type: number, location: string, fault: string, Partial<Report>?]

export function seedRepairs(school: School): RepairTables {
  const office = named(school, 'office')
  const caretaker = named(school, 'caretaker')
  const byOffice = { repaierid: office.mem_id }
  const byCaretaker = { repaierid: caretaker.mem_id }
  const photo = (scene: string) => `<p><img src="/uploads/image/scene/${scene}.svg" alt="现场照片"></p>`
  // Keyed by the exact location of a draft; a location without an entry gets no pictures.
  const photos: Record<string, string> = {
    操场南侧: photo('track'),
    图书馆阅览区: photo('library') + photo('reading'),
  }

  const drafts: Draft[] = [
    ['leader', 2, 3, '七年级1班', '投影仪无法开机，下午第一节课要用。'],
    ['teacher', 6, 0, '教学楼三层', '饮水机漏水，已放置防滑提示牌。'],
    ['gate', 13, 0, '操场南侧', '一盏路灯不亮，影响晚间训练。', { status: accepted }],
    ['teacher', 16, 1, '图书馆阅览区', '空调噪音较大，请安排检修。'],
    [
      'teacher',
      20,
      2,
      '语文组办公室',
      '无线网络经常掉线，课件传不上去。',
      { ...byOffice, status: repairing },
    ],
    ['student', 30, 5, '体育馆更衣室', '靠门的两个柜门关不上。', { ...byCaretaker, status: repairing }],
    [
      'teacher',
      50,
      5,
      '八年级教室',
      '前门的门锁卡住，钥匙转不动。',
      { ...byCaretaker, status: repaired, info: '门锁已更换，钥匙在总务处领取。' },
    ],
    [
      'leader',
      75,
      4,
      '教务处',
      '排课软件升级后打不开。',
      { ...byOffice, status: repaired, info: '已重新安装，数据都在。' },
    ],
    [
      'teacher',
      120,
      1,
      '文印室',
      '复印机一直卡纸。',
      { ...byOffice, status: rated, info: '更换了搓纸轮。', evaluate: 5 },
    ],
    [
      'student',
      170,
      0,
      '食堂一层',
      '洗手池的水龙头关不紧。',
      { ...byCaretaker, status: rated, info: '更换了阀芯。', evaluate: 4 },
    ],
    ['bureau', 4, 2, '三楼会议室', '视频会议时声音断断续续，周五开会前要修好。'],
    [
      'bureau',
      90,
      1,
      '人事科',
      '打印机打出来的字有重影。',
      { status: rated, info: '更换了硒鼓。', evaluate: 5 },
    ],
    ['bureau2', 26, 0, '档案室', '靠窗的两根灯管不亮。'],
  ]
  // `progress` must follow `UNHANDLED` to override it. For "操场南侧" the status becomes 1, while
  // worker 0, empty notes and 0 stars remain.
  const reports = drafts.map(([reporter, age, type, location, fault, progress]) => ({
    id: nextId(school),
    school_id: named(school, reporter).school_id,
    mem_id: named(school, reporter).mem_id,
    type,
    location,
    content: `<p>${fault}</p>${photos[location] ?? ''}`,
    create_time: hoursAgo(school.clock.now(), age),
    ...UNHANDLED,
    ...progress,
  }))
  // Together the two lists cover types 0 to 6 without overlap. The list is passed to the app as
  // information; assigning an order does not check it.
  const workers = new Map([
    [office.mem_id, '1,2,3,4'],
    [caretaker.mem_id, '0,5,6'],
  ])
  return { reports, workers }
}
