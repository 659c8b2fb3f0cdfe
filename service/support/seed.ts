/*
 * Fills the support tables with demo data and stores the manual. The reports and complaints belong
 * to the demo teacher, and their ages are counted back from the school's clock. Rows are written
 * out from newest to oldest, the order in which the operations add new ones. The tests rely on the
 * number of rows in each state.
 */
import { docxOf, hoursAgo, named, nextId } from '../core/index.ts'
import type { School } from '../core/index.ts'
import { BUG_STATUS } from './bugs.ts'
import type { Bug } from './bugs.ts'
import { HELP, MANUAL } from './documents.ts'
import { COMPLAINT } from './messages.ts'
import type { Message, Question } from './messages.ts'

export interface SupportTables {
  /** Both are sorted from newest to oldest. */
  bugs: Bug[]
  messages: Message[]
  questions: Question[]
}

const { pending, confirmed, fixed, dismissed } = BUG_STATUS

const screenshot = (name: string) => `/uploads/image/screen/${name}.svg`
const shown = (name: string) => `<img src='${screenshot(name)}'></img>`

/**
 * The device of a report unless its row names another.
 */
const PHONE = { os: '1', os_version: '14', softname: 'Torvane', softtype: '2', soft_version: '1.0.0' }
const CLASSROOM = { os: '0', os_version: '11', softname: '班级大屏', softtype: '1', soft_version: '2.3.1' }

/**
 * Newest first. A row that names a device must also give a reply, if only an empty one, because
 * the device is the fourth entry. Twelve rows are `fixed`, enough to spill onto a second page of
 * ten.
 */
const BUGS: [status: number, note: string, reply?: string, device?: typeof PHONE][] = [
  [pending, `在体育馆里打卡，一直提示获取位置失败。${shown('clock')}`],
  [pending, '投送到大屏的课件，第一页总是空白。', '', CLASSROOM],
  [confirmed, `一次选九张照片，最后两张传不上去。${shown('upload')}`, '已重现，将在下个版本修复。'],
  [confirmed, '横屏时课表的最后一列显示不全。'],
  [dismissed, '晚上收不到消息提醒。', '手机开启了勿扰模式，关闭后即可收到。'],
  [fixed, `地下车库没有信号，出来后仍不能打卡。${shown('clock')}`, '网络恢复后会自动重新定位。'],
  [fixed, '请假时长跨周末时多算了两天。', '已修正计算方式。'],
  [fixed, '语音消息播放到一半会停。', '已修复，请更新到最新版本。'],
  [fixed, '通讯录里搜不到名字带生僻字的学生。', '已修复。'],
  [fixed, '批改时画笔的位置偏上。', '已修复，感谢反馈。'],
  [fixed, '倒计时在大屏上少了一天。', '已按北京时间计算。', CLASSROOM],
  [fixed, '已读的通知仍然显示红点。'],
  [fixed, '导入学生名单时，手机号变成了小数。', '现在按文本读取。'],
  [fixed, '成绩趋势图的日期互相重叠。'],
  [fixed, '报修的照片方向是倒的。', '已修复。'],
  [fixed, '群公告里的链接点不开。'],
  [fixed, '更换头像后，群聊里还是旧头像。', '已修复。'],
]

const QUESTIONS = {
  '忘记密码怎么办？': [
    '在登录页点击“忘记密码”，输入注册的手机号获取验证码。',
    '每台手机每天最多获取四次验证码。',
  ],
  '换了手机号，如何更新？': ['打开“我的账号”，选择“更换手机号”，用新号码接收验证码。'],
  '为什么收不到消息提醒？': [
    '请在“设置”中确认通知权限已开启。',
    '绑定推送码后，重要通知还会发到微信公众号。',
  ],
  '打卡时提示不在范围内？': [
    '请开启手机定位，走到窗边或室外后重试。',
    '仍然不行时，请联系学校的考勤管理员。',
  ],
  '家里有两个孩子，如何切换？': ['两个孩子登记同一个家长手机号后，即可在主页切换。'],
  '如何退出留在教室的平板？': ['在“我的”中点击已登录的设备，展开后选择“退出登录”。'],
}

export function seedSupport(school: School): SupportTables {
  const { uniquecode } = named(school, 'teacher')
  // Turns an age in hours into a time before the school's present.
  const ago = (hours: number) => hoursAgo(school.clock.now(), hours)
  const complaint = {
    uniquecode,
    flag: COMPLAINT,
    type: '',
    category: '',
    whereinfo: '',
    annex: '',
    reply: '',
  }
  // `flat` turns the pairs into heading, paragraph, heading and so on. With the title and four
  // sections, that makes nine strings.
  school.files.put(MANUAL, () => docxOf(['Torvane操作手册', ...Object.entries(HELP).flat()]))
  // Reports are 77 hours apart, the first 3 hours old, the second 80, the last of the seventeen
  // 1235. This keeps `create_time` falling down the list. Questions don't draw from `nextId` but
  // are numbered 1 to 6 by position. The `annex` of a message is JSON text, an object keyed by
  // position, not an array.
  return {
    bugs: BUGS.map(([status, note, reply = '', device = PHONE], at) => ({
      ...device,
      id: nextId(school),
      sender: uniquecode,
      status,
      note,
      reply,
      create_time: ago(3 + at * 77),
    })),
    messages: [
      { ...complaint, id: nextId(school), content: '午休时间客服电话一直无人接听。', create_time: ago(24) },
      {
        ...complaint,
        id: nextId(school),
        content: '班级群里有人发广告，反映两天了还没有处理。',
        annex: JSON.stringify({ 0: { url: screenshot('chat'), name: '群聊截图' } }),
        reply: '很抱歉让您久等，广告已删除，并已提醒发布人。',
        create_time: ago(9 * 24),
      },
    ],
    questions: Object.entries(QUESTIONS).map(([title, paragraphs], at) => ({
      id: at + 1,
      title,
      content: paragraphs.map((paragraph) => `<p>${paragraph}</p>`).join(''),
    })),
  }
}
