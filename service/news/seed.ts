import { BUREAU_ID, calendar, DAY, DISTRICT_ID, named, SCHOOL_ID, timeAt } from '../core/index.ts'
import type { Member, School } from '../core/index.ts'

/** What a school or a bureau tells its people: notices and the results of routine checks. */
export interface Announcement {
  id: number
  school_id: number
  title: string
  /** HTML */
  content: string
  /** "url,name" items joined by "|" */
  attach: string
  create_time: number
  departname: string
  /** 0 the school's own, 1 of the city's bureau, 2 of the district's */
  level: number
  mem_id: number
  mem_code: string
  /** Everybody may read it, people who aren't signed in too. */
  open: boolean
}

interface BureauNotice extends Announcement {
  depart: number
  /** 0 the bureau itself, 1 and the bureaus below, 2 and the schools */
  scope: number
}

/** A post of the campus circle. */
interface Post {
  id: number
  school_id: number
  title: string
  content: string
  timestamp: number
  mem_id: number
  mem_code: string
  mem_name: string
  comment: string
}

interface Draft {
  title: string
  text: string
  /** Days ago, or the month of which it is from. */
  age: number | 'october' | 'november'
  from: string
  picture?: string
  level?: number
  open?: boolean
}

const MONTHS = { october: 10, november: 11 }

const NOTICES: Draft[] = [
  {
    title: '关于期末复习与考试安排的通知',
    text: '各教研组、各位班主任：期末考试将于下下周周一至周三进行，请于本周五前提交复习计划与命题双向细目表。监考安排另行通知。',
    age: 1,
    from: '教务处',
  },
  {
    title: '关于开展校园安全隐患排查的通知',
    text: '各学校：请对教学楼、实验室、食堂、校车及周边环境逐项排查，建立台账，本月底前将整改情况报安全科。',
    age: 2,
    from: '安全科',
    level: 1,
  },
  {
    title: '家长开放日邀请函',
    text: '亲爱的家长朋友，诚邀您走进课堂，和孩子一起上一节课，看一次大课间，尝一尝学校的午餐。请凭手机预约码入校。',
    age: 4,
    from: '德育处',
    picture: 'openday',
    open: true,
  },
  {
    title: '图书馆自助借阅机启用说明',
    text: '即日起，师生可刷校园卡自助借还图书，每人每次可借三本，借期三十天。',
    age: 9,
    from: '总务处',
    open: true,
  },
  {
    title: '秋季运动会圆满落幕',
    text: '两天的比赛中共有六百余名同学参赛，刷新校纪录七项。感谢每一位裁判、志愿者和为同学加油的你。',
    age: 'november',
    from: '综合组',
    picture: 'sports',
    open: true,
  },
  {
    title: '校园读书节活动方案',
    text: '本届读书节以“翻开一页，遇见世界”为主题，设图书漂流、经典诵读、亲子共读三个板块，欢迎各班报名。',
    age: 'october',
    from: '语文组',
    picture: 'reading',
    open: true,
  },
]

const CHECKS: Draft[] = [
  {
    title: '本周课间秩序与文明礼仪检查通报',
    text: '七年级1班、九年级1班楼道秩序良好，予以表扬；个别班级存在追逐打闹现象，请班主任加强教育。',
    age: 0.4,
    from: '德育处',
  },
  {
    title: '食堂食品安全检查结果',
    text: '留样、消毒、晨检记录完整，冷藏温度达标；仓库有两箱调料临近保质期，已当场清退。',
    age: 3,
    from: '总务处',
  },
  {
    title: '教案与作业批改抽查情况',
    text: '共抽查二十四位教师的教案与作业，批改及时率百分之九十六，分层作业设计值得推广。',
    age: 6,
    from: '教务处',
  },
  {
    title: '教室用电安全检查',
    text: '各班离校时能够关闭多媒体与电灯，三楼东侧两处插座松动，已报修。',
    age: 12,
    from: '总务处',
  },
]

const CITY_NOTICES: (Draft & { depart: number; scope: number })[] = [
  {
    title: '关于召开全市教育工作会议的通知',
    text: '请各区教体局、局属各学校主要负责同志参加，会议材料可在附件中下载。',
    age: 0.6,
    from: '办公室',
    depart: 51,
    scope: 2,
  },
  {
    title: '中小学教师职称评审材料报送要求',
    text: '材料报送截止本月二十五日，逾期系统自动关闭，请各单位提前审核。',
    age: 2,
    from: '人事科',
    depart: 52,
    scope: 2,
  },
  {
    title: '关于规范中小学作业管理的提醒',
    text: '请统筹各学科作业总量，做到难易适度、及时反馈，保证学生睡眠时间。',
    age: 5,
    from: '基础教育科',
    depart: 54,
    scope: 2,
  },
  {
    title: '局机关本月值班安排',
    text: '请各科室按表到岗，遇突发情况第一时间报告带班领导。',
    age: 8,
    from: '办公室',
    depart: 51,
    scope: 0,
  },
]

const DISTRICT_NOTICES: typeof CITY_NOTICES = [
  {
    title: '临溪区小学生足球联赛报名开始',
    text: '每校限报一支队伍，比赛在区体育中心举行，报名表请于周五前发至体育股。',
    age: 1,
    from: '体育股',
    depart: 83,
    scope: 2,
  },
]

const POSTS: Omit<Draft, 'from'>[] = [
  {
    title: '科学课上的“火山爆发”',
    text: '小苏打遇上白醋会怎样？四年级的小科学家们亲手揭开了答案，欢呼声差点掀翻屋顶。',
    age: 0.3,
    picture: 'science',
  },
  {
    title: '合唱团登上市民音乐厅',
    text: '练了整整一个学期，孩子们把《茉莉花》唱给了更多的人听。',
    age: 2,
    picture: 'choir',
  },
  {
    title: '把春天种进校园',
    text: '每个班认领一棵小树苗，从今天起，浇水、量身高、写日记，一样都不能少。',
    age: 5,
    picture: 'planting',
  },
  {
    title: '今天的午餐，光盘率百分之九十八',
    text: '谢谢食堂的叔叔阿姨，番茄牛腩又被抢光啦！',
    age: 7,
  },
]

/** The last 15th of that month. */
function midMonth(month: number, now: number): number {
  const { year } = calendar(now)
  const thisYear = timeAt(year, month, 15, 9)
  return thisYear > now ? timeAt(year - 1, month, 15, 9) : thisYear
}

function timeOf({ age }: Pick<Draft, 'age'>, now: number): number {
  return typeof age === 'number' ? Math.round(now - age * DAY) : midMonth(MONTHS[age], now)
}

function contentOf({ text, picture }: Pick<Draft, 'text' | 'picture'>): string {
  return `<p>${text}</p>${picture ? `<p><img src="/uploads/image/scene/${picture}.svg" /></p>` : ''}`
}

export interface NewsTables {
  announcements: Announcement[]
  checks: Announcement[]
  bureauNotices: BureauNotice[]
  posts: Post[]
}

export function seedNews(school: School): NewsTables {
  const now = school.clock.now()
  const writer = (nick: string) => named(school, nick)
  const announcement = (draft: Draft, id: number, school_id: number, { mem_id, uniquecode }: Member) => ({
    id,
    school_id,
    title: draft.title,
    content: contentOf(draft),
    attach: '',
    create_time: timeOf(draft, now),
    departname: draft.from,
    level: draft.level ?? 0,
    mem_id,
    mem_code: uniquecode,
    open: draft.open ?? false,
  })
  const ofBureau =
    (first: number, unit: number, level: number, author: Member) =>
    (draft: (typeof CITY_NOTICES)[number], at: number): BureauNotice => ({
      ...announcement({ ...draft, level }, first + at, unit, author),
      depart: draft.depart,
      scope: draft.scope,
    })
  const teacher = writer('teacher')

  return {
    announcements: NOTICES.map((draft, at) => announcement(draft, 501 + at, SCHOOL_ID, writer('office'))),
    checks: CHECKS.map((draft, at) => announcement(draft, 601 + at, SCHOOL_ID, writer('leader'))),
    bureauNotices: [
      ...CITY_NOTICES.map(ofBureau(701, BUREAU_ID, 1, writer('bureau'))),
      ...DISTRICT_NOTICES.map(ofBureau(751, DISTRICT_ID, 2, writer('bureau2'))),
    ],
    posts: POSTS.map((draft, at): Post => ({
      id: 801 + at,
      school_id: SCHOOL_ID,
      title: draft.title,
      content: contentOf(draft),
      timestamp: timeOf(draft, now),
      mem_id: teacher.mem_id,
      mem_code: teacher.uniquecode,
      mem_name: teacher.name,
      comment: '',
    })),
  }
}
