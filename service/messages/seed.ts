import { fileLetter, HOUR, list, named } from '../core/index.ts'
import type { School } from '../core/index.ts'

type Draft = [title: string, content: string, address?: string, query?: Record<string, number>]

/** By account; the newest first. */
const PENDING: Record<string, Draft[]> = {
  teacher: [
    [
      '请假待审批',
      '陆子墨的家长为孩子申请病假：发烧到38.5度，今天上午去医院检查。',
      '/pages_index/leave/approval',
    ],
    ['任务提醒', '“期中复习计划”将于明天截止，您还没有提交。', '/pages_teach/task/index'],
  ],
  parent: [
    [
      '请假已批准',
      '林晓琳老师已批准陆子墨的病假，祝孩子早日康复。',
      '/pages_index/leave/leave',
      { leaveclass: 1 },
    ],
  ],
  bureau: [['报送提醒', '本学期校园安全自查表还有2所学校没有报送。', '/pages_index/bureau/index']],
  admin: [
    ['报修待处理', '七年级1班的投影仪无法开机，下午第一节课要用。', '/pages_work/repair/repair'],
    ['来访待审批', '家长陆嘉树预约今天16:30到校，与班主任面谈。', '/pages_work/visitor/visitor'],
    ['家校信箱', '有家长来信：建议放学时在东门增加一名值守老师。', '/pages_work/mailbox/mailbox'],
    ['请假待审批', '许文博申请事假半天，工作已交接给教务处同事。', '/pages_index/leave/approval'],
    ['报修待处理', '教学楼三层的饮水机漏水，已放置防滑提示牌。', '/pages_work/repair/repair'],
    ['校务清单', '“开学安全大检查”还有3项没有完成。', '/pages_teach/tasklist/tasklist'],
    ['', '本周五下午4点召开行政会议，请各科室准备汇报材料。'],
    ['来访待审批', '供餐公司两人预约明天9:00到食堂，检查留样柜。', '/pages_work/visitor/visitor'],
    ['请假待审批', '周志明申请外出：周三参加区数学教研活动。', '/pages_index/leave/approval'],
    ['任务提醒', '“秋季运动会筹备”的分工还没有确认。', '/pages_teach/task/index'],
    ['家校信箱', '有家长来信：感谢门卫田师傅帮孩子找回了书包。', '/pages_work/mailbox/mailbox'],
    ['报修待处理', '操场南侧的一盏路灯不亮，影响晚间训练。', '/pages_work/repair/repair'],
    ['打卡提醒', '昨天有2位老师没有下班打卡记录。', '/pages_work/clock/index'],
    ['督导通知', '市教体局将于下周二到校督导教学常规工作。', '/pages_work/supervision/projectList'],
    ['报修待处理', '图书馆阅览区的空调噪音较大，请安排检修。', '/pages_work/repair/repair'],
    ['校务清单', '“消防器材月检”已到期，请确认检查结果。', '/pages_teach/tasklist/tasklist'],
  ],
}

const HANDLED: Record<string, Draft[]> = {
  teacher: [
    ['来访提醒', '家长夏婉清已到校，正在东门登记。', '/pages_work/visitor/visitor'],
    ['报修已完成', '您报修的教室门锁已更换，钥匙在总务处领取。', '/pages_work/repair/repair'],
    ['', '本学期的教师体检安排在下周六上午，请空腹前往。'],
  ],
}

/** For everybody in the department of a person. */
const FOR_DEPARTMENT: Record<string, Draft> = {
  leader: ['科室通知', '请各位同事在周四前核对本学期的听课记录。'],
}

export function seedLetters(school: School) {
  const send = named(school, 'office').uniquecode
  let timestamp = school.clock.now()
  const file = (receive: string, [title, content, url = '', query]: Draft, reader: string[] = []) => {
    timestamp -= HOUR
    fileLetter(school, receive, { title, content, url, query, send, reader, timestamp })
  }
  for (const [nick, drafts] of Object.entries(PENDING))
    for (const draft of drafts) file(named(school, nick).uniquecode, draft)
  for (const [nick, draft] of Object.entries(FOR_DEPARTMENT))
    file(`dep${list(named(school, nick).depart_id)[0]}`, draft)
  for (const [nick, drafts] of Object.entries(HANDLED)) {
    const { uniquecode } = named(school, nick)
    for (const draft of drafts) file(uniquecode, draft, [uniquecode])
  }
}
