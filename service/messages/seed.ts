/*
 * Files the messages that the accounts have at the start, some new and some already read. A draft
 * is plain text plus, where it concerns something, a page or a function that finds the record in
 * the school's tables. Those functions run inside seedLetters, so the leaves, repairs, visits,
 * letters and tasks must be in place before it is called. Records are found by their exact text,
 * which ties the drafts here to the wording of the other seeds.
 */
import { entryId, fileLetter, hoursAgo, list, named } from '../core/index.ts'
import type { Letter, School } from '../core/index.ts'
import { taskOf } from '../leave/leaves.ts'
import { receiverOf } from '../office/tasks/tree.ts'
import type { Task } from '../office/tasks/tree.ts'

/** The page and the record that a message is about, and the record's time. */
type About = (school: School) => Pick<Letter, 'url' | 'query' | 'task'> & { create_time: number }

/**
 * With a plain page, the fourth item is its query. With an About function the fourth item isn't
 * used, since the function returns the query itself.
 */
type Draft = [title: string, content: string, page?: string | About, query?: Letter['query']]

/**
 * `msgid` tells the page which record to open. create_time isn't part of the link; seedLetters
 * takes it out again to date the message.
 */
const linkTo = (url: string, row: { id: number; create_time: number }, more?: Letter['query']) => ({
  url,
  query: { msgid: row.id, ...more },
  create_time: row.create_time,
})

/**
 * The reason must match a leave exactly. The `!` only quiets the type checker: without a match the
 * callers fail when they read the leave's fields.
 */
const leaveOf = ({ leave }: School, wanted: string) => leave.leaves.find(({ reason }) => reason === wanted)!

/** For an approver. */
const askedLeave =
  (reason: string): About =>
  (school) => {
    // The task makes this a message that waits for a decision: marking it as read in
    // service/messages/operations.ts passes over messages with a task. ownLeave sets none, so a
    // family's message can simply be read.
    const leave = leaveOf(school, reason)
    return { ...linkTo('/pages_index/leave/approval', leave), task: taskOf(leave) }
  }

/** For a family. */
const ownLeave =
  (reason: string): About =>
  (school) => {
    const leave = leaveOf(school, reason)
    return linkTo('/pages_index/leave/leave', leave, { leaveclass: leave.leaveclass })
  }

/** For the staff with "add", and for whoever has reported the repair with "updateRepair". */
const repairAt =
  (place: string, act: 'add' | 'updateRepair'): About =>
  ({ repair }) =>
    linkTo(
      '/pages_work/repair/repair',
      repair.reports.find(({ location }) => location === place)!,
      { act },
    )

const visitFor =
  (purpose: string): About =>
  ({ visitors }) =>
    linkTo(
      '/pages_work/visitor/visitor',
      visitors.visits.find(({ visittext }) => visittext === purpose)!,
    )

const letterOn =
  (subject: string): About =>
  ({ mailbox }) =>
    linkTo(
      '/pages_work/mailbox/mailbox',
      mailbox.letters.find(({ title }) => title === subject)!,
    )

/** For the account that has received the task, or for its publisher if nobody is named. */
const ownTask =
  (wanted: string, account = ''): About =>
  (school) => {
    const { tasks } = school.office
    // A published task has child rows that point to it by `pid`, one of which may belong to the
    // named account. For 阶段复习计划 and teacher, the link leads to the child whose receiver has the
    // nick teacher. Without such a child it leads to the published task.
    const published = tasks.find(({ title }) => title === wanted)!
    const isReceived = (task: Task) => task.pid === published.id && receiverOf(school, task)?.nick === account
    return linkTo('/pages_teach/task/index', tasks.find(isReceived) ?? published)
  }

/** Messages by account, newest first. */
const PENDING: Record<string, Draft[]> = {
  teacher: [
    ['请假待审批', '陆子墨的家长为孩子申请事假：到口腔医院复诊。', askedLeave('到口腔医院复诊')],
    ['任务提醒', '“阶段复习计划”将于明天截止，您还没有提交。', ownTask('阶段复习计划', 'teacher')],
  ],
  parent: [
    ['请假已销假', '林晓琳老师已为陆子墨发热的请假销假，欢迎孩子返校。', ownLeave('夜里发烧，在家休息')],
  ],
  student: [
    [
      '报修处理中',
      '体育馆更衣室的柜门已安排维修，请先使用里侧的柜子。',
      repairAt('体育馆更衣室', 'updateRepair'),
    ],
    ['', '学校图书馆本周延长开放到18:00，期末复习的同学可以留下自习。'],
  ],
  gate: [
    ['来访待确认', '家长陆嘉树预约后天15:00到校，请核对来访码。', visitFor('了解孩子的阅读情况')],
    ['报修已受理', '操场南侧的路灯已受理，维修师傅今天到校。', repairAt('操场南侧', 'updateRepair')],
  ],
  bureau2: [['', '市教体局周五下午召开视频会议，请提前半小时调试设备。']],
  bureau: [
    [
      '科室通知',
      '人事科发布了“中小学教师职称评审材料报送要求”。',
      '/pages_index/bureau/index',
      { id: 52, title: '人事科' },
    ],
  ],
  admin: [
    ['报修待处理', '七年级1班的投影仪无法开机，下午第一节课要用。', repairAt('七年级1班', 'add')],
    ['来访待审批', '家长陆嘉树预约今天16:30到校，商谈家委会工作。', visitFor('商谈家委会工作')],
    ['家校信箱', '有家长来信：建议放学时在东门增加一名值守老师。', letterOn('放学时东门增加一名值守老师')],
    ['任务提醒', '“假期值班安排”还没有发布。', ownTask('假期值班安排')],
    ['报修待处理', '教学楼三层的饮水机漏水，已放置防滑提示牌。', repairAt('教学楼三层', 'add')],
    ['校务清单', '“开学安全大检查”还有3项没有完成。', '/pages_teach/tasklist/tasklist'],
    ['', '本周五下午4点召开行政会议，请各科室准备汇报材料。'],
    ['来访待审批', '供餐公司两人预约明天9:00到食堂，检查留样柜。', visitFor('供餐公司到食堂检查留样柜')],
    ['请假待审批', '林晓琳申请公出：参加全市语文教学观摩。', askedLeave('参加全市语文教学观摩')],
    ['任务提醒', '“校运动会筹备”的分工还没有确认。', ownTask('校运动会筹备')],
    ['家校信箱', '有家长来信：感谢门卫田师傅帮孩子找回了书包。', letterOn('感谢门卫田师傅')],
    ['报修待处理', '操场南侧的一盏路灯不亮，影响晚间训练。', repairAt('操场南侧', 'add')],
    ['打卡提醒', '昨天有2位老师没有下班打卡记录。', '/pages_work/clock/index'],
    [
      '督导通知',
      '市教体局将于下周二到校督导教学常规工作。',
      '/pages_work/supervision/projectList',
      { type: entryId('教育评价', '督导评价') },
    ],
    ['报修待处理', '图书馆阅览区的空调噪音较大，请安排检修。', repairAt('图书馆阅览区', 'add')],
    ['校务清单', '“消防器材月检”已到期，请确认检查结果。', '/pages_teach/tasklist/tasklist'],
  ],
}

/**
 * These have the form of PENDING, but are filed with the account as a reader, so the index lists
 * them under msgstatus 1.
 */
const HANDLED: Record<string, Draft[]> = {
  teacher: [
    ['来访提醒', '陆子墨的妈妈已到校，来给孩子送药。', visitFor('给孩子送药')],
    ['报修已完成', '您报修的教室门锁已更换，钥匙在总务处领取。', repairAt('八年级教室', 'updateRepair')],
    ['', '本学期的教师体检安排在下周六上午，请空腹前往。'],
  ],
}

/** Messages to everybody in a person's department. */
const FOR_DEPARTMENT: Record<string, Draft> = {
  leader: ['科室通知', '请各位同事在周四前核对本学期的听课记录。'],
}

export function seedLetters(school: School) {
  const send = named(school, 'office').uniquecode
  // One counter runs through all accounts, so each message filed is an hour older than the one
  // before, and the order of the drafts decides the order in a list. The teacher's first message
  // is 1 hour old, and the first for admin, the tenth filed, is 10 hours old.
  let age = 0
  const file = (receive: string, [title, content, page = '', query]: Draft, reader: string[] = []) => {
    const { create_time, ...link } =
      typeof page === 'function' ? page(school) : { url: page, query, create_time: 0 }
    // A message can't be older than its record. The one about the letter on the east gate is the
    // twelfth filed, but that letter is 7 hours old, so the message is dated 7 hours ago too.
    // Pages without a record give 0, which leaves the hourly step in force.
    const timestamp = Math.max(hoursAgo(school.clock.now(), ++age), create_time)
    fileLetter(school, receive, { title, content, ...link, send, reader, timestamp })
  }
  for (const [nick, drafts] of Object.entries(PENDING))
    for (const draft of drafts) file(named(school, nick).uniquecode, draft)
  // The receiver here is `dep` with a department's id instead of a person's code. Of several
  // departments, the person's first one is taken.
  for (const [nick, draft] of Object.entries(FOR_DEPARTMENT))
    file(`dep${list(named(school, nick).depart_id)[0]}`, draft)
  // Passing the receiver as the reader as well is what makes these messages handled from the
  // start.
  for (const [nick, drafts] of Object.entries(HANDLED)) {
    const { uniquecode } = named(school, nick)
    for (const draft of drafts) file(uniquecode, draft, [uniquecode])
  }
}
