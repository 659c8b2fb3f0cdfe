/*
 * Fills the news tables with sample articles, dated back from the school's clock instead of on
 * fixed days. The texts are kept as short drafts; `seedNews` first adds the article types to
 * `school.datatypes`, then `writtenBy` turns each draft into a full article, with the author's
 * details from a named account and the id from the draft's position in its list. The types have to
 * be there first, because each article looks up its type in that table. Bureau notices take the
 * same path and gain a department and a scope.
 */
import { calendar, DAY, LEVEL, named, SAMPLES, timeAt } from '../core/index.ts'
import type { School } from '../core/index.ts'
import { GROUPS, MENUS } from './tables.ts'
import type { Article, NewsTables } from './tables.ts'

interface Draft {
  title: string
  text: string
  /** How many days ago it was written, or in which month. */
  age: number | 'october' | 'november'
  /**
   * Becomes `departname` as it stands; nothing here compares it with a department.
   */
  from?: string
  /** The name of its type in `TYPES`. By default, it is the first one of its menu. */
  type?: string
  /**
   * In the "url,name" form of `Article.attach`.
   */
  attach?: string
  /**
   * The bare name of an SVG image in `/uploads/image/scene/`, without its extension.
   */
  picture?: string
  /**
   * Takes precedence over the level of the account that writes the article.
   */
  level?: number
  /**
   * Left out, it counts as false, and a notice is then listed to insiders of the school only.
   */
  open?: boolean
}

/**
 * Month numbers count from 1, as `midMonth` hands them on to `timeAt`.
 */
const MONTHS = { october: 10, november: 11 }

/**
 * The order matters: a draft that names no type gets the first row of its menu, so 31 for a
 * notice, 51 for a check and 61 for a safety record.
 */
const TYPES: [id: number, type: string, menu_id: number, typegroup: number][] = [
  [31, '通知公告', MENUS.notice, GROUPS.types],
  [32, '校园活动', MENUS.notice, GROUPS.types],
  [34, '行事历', MENUS.notice, GROUPS.calendar],
  [35, '考试日程', MENUS.notice, GROUPS.calendar],
  [41, '市教体局', MENUS.notice, GROUPS.sources],
  [42, '区教体局', MENUS.notice, GROUPS.sources],
  [51, '常规检查', MENUS.check, GROUPS.types],
  [52, '专项检查', MENUS.check, GROUPS.types],
  [61, '安全管理', MENUS.safety, GROUPS.types],
]

const PLAN = `${SAMPLES.office},复习计划.docx`
const WORKSHEET = `${SAMPLES.pdf},英语练习单.pdf`

const NOTICES: Draft[] = [
  {
    title: '关于期末复习与考试安排的通知',
    text: '各教研组、各位班主任：期末考试将于下下周周一至周三进行，请于本周五前提交复习计划与命题双向细目表。监考安排另行通知。',
    age: 1,
    from: '教务处',
    attach: PLAN,
  },
  {
    title: '关于开展校园安全隐患排查的通知',
    text: '各学校：请对教学楼、实验室、食堂、校车及周边环境逐项排查，建立台账，本月底前将整改情况报安全科。',
    age: 2,
    from: '安全科',
    level: LEVEL.city,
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

/** Older notices, about one a week, going back in time. */
const OLDER_NOTICES: Omit<Draft, 'age'>[] = [
  {
    title: '英语周活动安排',
    text: '每天午间在报告厅举行配音和短剧展演，练习单见附件。',
    type: '校园活动',
    open: true,
    attach: WORKSHEET,
  },
  {
    title: '课后服务选课通知',
    text: '本轮开设二十二门课程，请家长与孩子商量后于周日前完成选课。',
    open: true,
  },
  { title: '教职工例会调整', text: '本周例会改在周四下午第三节课后，地点不变。' },
  { title: '流感季节健康提示', text: '请每天早晨为孩子测量体温，发热时居家休息并告知班主任。', open: true },
  {
    title: '合唱团招新',
    text: '三至八年级同学均可报名，试唱曲目自选。',
    type: '校园活动',
    open: true,
    picture: 'choir',
  },
  { title: '青年教师汇报课安排', text: '入职三年内的教师每人执教一节，同组教师参加听评课。', attach: PLAN },
  { title: '校服增订说明', text: '需要增订的同学请到班主任处登记尺码，两周后到货。', open: true },
  {
    title: '科技节作品征集',
    text: '小发明、科学绘画和实验视频均可参加，每班限报五件。',
    type: '校园活动',
    open: true,
    picture: 'science',
  },
  { title: '校门口接送秩序提醒', text: '请在指定区域即停即走，把斑马线留给孩子。', open: true },
  { title: '学籍信息核对', text: '请各班逐人核对姓名、证件号码与监护人电话，有误的报学籍室。' },
  {
    title: '劳动实践基地开园',
    text: '每班一畦菜地，种什么由同学们投票决定。',
    type: '校园活动',
    open: true,
    picture: 'planting',
  },
  { title: '学生视力筛查通知', text: '筛查按年级进行，戴眼镜的同学请带好眼镜。', open: true },
  { title: '家长委员会换届结果', text: '感谢上一届委员的付出，新一届委员名单已在各班公布。', open: true },
  { title: '办公室节约用电倡议', text: '下班前请关闭空调、电脑和饮水机。' },
  { title: '午餐食谱意见征集', text: '孩子最想吃什么？欢迎通过家校信箱告诉我们。', open: true },
  {
    title: '图书漂流角开放',
    text: '带一本来，换一本走，漂流角设在每层楼的东侧。',
    type: '校园活动',
    open: true,
    picture: 'reading',
  },
  { title: '教师继续教育学时登记', text: '请将培训证书交教务处，逾期不再补登。' },
  { title: '作息时间调整', text: '下午第一节课提前十分钟，放学时间不变。', open: true },
]

/** The school calendars of this and earlier months. */
const CALENDARS = [
  '第一周集体备课，第二周教学开放日，第三周体质测试，第四周单元检测与家长会。',
  '第一周教研组听课，第二周法治讲座，第三周作业抽查，第四周班主任例会。',
  '第一周安全教育，第二周疏散演练，第三周视力筛查，第四周黑板报评比。',
  '第一周核对学籍，第二周社团招新，第三周青年教师汇报课，第四周阅读分享会。',
]

/**
 * Neither draft names a department, so `departname` stays empty in these records.
 */
const SAFETY: Draft[] = [
  {
    title: '消防疏散演练记录',
    text: '全校师生用时两分四十秒到达操场，西侧楼梯略有拥挤，已调整路线。',
    age: 2,
    picture: 'sports',
  },
  { title: '校车安全检查', text: '三辆校车的制动、安全带和灭火器均合格，随车教师已重新培训。', age: 11 },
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

/**
 * The index filters by `depart`, while `from` only becomes the displayed `departname`. Keep the
 * two in step by hand: 51 goes with 办公室 in both of its notices.
 */
const CITY_NOTICES: (Draft & { depart: number; scope: number })[] = [
  {
    title: '关于召开全市教育工作会议的通知',
    text: '请各区教体局、局属各学校主要负责同志参加，会议材料可在附件中下载。',
    age: 0.6,
    from: '办公室',
    attach: `${SAMPLES.office},会议材料.docx`,
    depart: 51,
    scope: 2,
  },
  {
    title: '中小学教师职称评审材料报送要求',
    text: '请在两周内报送材料，逾期系统自动关闭，请各单位提前审核。',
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
  {
    title: '各科室编报明年经费预算',
    text: '请按项目列明用途和金额，经分管领导签字后交计财科汇总。',
    age: 12,
    from: '计财科',
    depart: 53,
    scope: 0,
  },
]

/** Notices from each of the other departments to their colleagues. */
const IN_HOUSE: [depart: number, from: string, title: string, text: string][] = [
  [55, '职成教育科', '职业学校技能比赛报名汇总', '共十二个项目、八十六名选手，名单已交赛务组。'],
  [56, '学前教育科', '幼儿园年检材料收齐情况', '还差两所，请联系人本周内补齐。'],
  [57, '督导室', '督导进校分组名单', '分四组进行，每组由一名责任督学带队。'],
  [58, '安全科', '校车路线备案更新', '新增两条路线，站点图已发给交管部门。'],
  [59, '体卫艺科', '体育器材需求征集', '请按学校汇总数量和规格，统一采购。'],
  [60, '教研室', '教研员联系学校名单', '每人联系三所学校，每月进校不少于两次。'],
  [61, '招生办', '招生计划测算安排', '请提供各校学位数和在建校舍的完工时间。'],
  [62, '电教中心', '视频会议室使用说明', '请提前一天预约，开会前半小时调试设备。'],
  [63, '审计科', '学校财务审计安排', '先自查后抽查，抽查五所学校。'],
  [64, '法规科', '合同审核提醒', '金额超过五万元的合同，签订前须送审。'],
  [65, '党建办', '支部学习计划', '每月集中学习一次，书面笔记由支部留存。'],
  [66, '工会', '职工健步走报名', '周六上午八点在滨河公园集合，家属可以参加。'],
  [67, '资助中心', '资助名单复核情况', '名单已与民政部门核对，公示期五个工作日。'],
  [68, '信访室', '来信办理情况', '收到来信十九件，办结十七件，两件正在核实。'],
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
  {
    title: '机关档案集中整理',
    text: '请各股室把已办结的文件装订成册，连同目录交综合办。',
    age: 11,
    from: '综合办',
    depart: 81,
    scope: 0,
  },
  {
    title: '教学常规调研分组名单',
    text: '调研分三组进行，每组走访两所学校，听课后当天反馈。',
    age: 13,
    from: '教育股',
    depart: 82,
    scope: 0,
  },
]

/**
 * These drafts don't set `open`; `seedNews` sets it for all of them.
 */
const POSTS: Draft[] = [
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
    title: '每班认领一棵小树',
    text: '从今天起，浇水、量身高、写日记，一样都不能少。',
    age: 5,
    picture: 'planting',
  },
  {
    title: '今天的午餐，光盘率百分之九十八',
    text: '谢谢食堂的叔叔阿姨，番茄牛腩又被抢光啦！',
    age: 7,
  },
]

/** The most recent 15th of that month. */
function midMonth(month: number, now: number): number {
  // On 3 November 2026, 'october' gives 15 October 2026, but 'november' gives 15 November 2025,
  // because this year's 15th is still to come. Without the step back, an article would be dated in
  // the future.
  const { year } = calendar(now)
  const thisYear = timeAt(year, month, 15, 9)
  return thisYear > now ? timeAt(year - 1, month, 15, 9) : thisYear
}

function timeOf({ age }: Pick<Draft, 'age'>, now: number): number {
  // Fractions of a day are allowed: an age of 0.4 is 9.6 hours ago. Rounding keeps the time a
  // whole number.
  return typeof age === 'number' ? Math.round(now - age * DAY) : midMonth(MONTHS[age], now)
}

function contentOf({ text, picture }: Pick<Draft, 'text' | 'picture'>): string {
  // The text goes into the HTML unchanged, so a draft that needs `<` or `&` has to write it as an
  // entity.
  return `<p>${text}</p>${picture ? `<p><img src="/uploads/image/scene/${picture}.svg" /></p>` : ''}`
}

/**
 * Besides returning the tables, this changes the school it is given: a second call on the same
 * school would add the types again.
 */
export function seedNews(school: School): NewsTables {
  const now = school.clock.now()
  school.datatypes.push(...TYPES.map(([id, type, menu_id, typegroup]) => ({ id, type, menu_id, typegroup })))

  // The outer call fixes the account, the first id and the menu; the function it returns takes a
  // draft and its index, so it can be handed straight to `map`.
  const writtenBy =
    (account: string, firstId: number, menu = 0) =>
    (draft: Draft, at: number): Article => {
      const { school_id, mem_id, uniquecode, level = 0 } = named(school, account)
      // Inside the callback, `type` is the row's own name. A draft without a type therefore
      // compares that name with itself, and the first row of the menu wins. A name that the menu
      // lacks finds nothing, and `type_id` falls back to 0, as it does for menu 0 when no row has
      // it.
      const type = school.datatypes.find(
        ({ menu_id, type }) => menu_id === menu && type === (draft.type ?? type),
      )
      return {
        id: firstId + at,
        school_id,
        title: draft.title,
        content: contentOf(draft),
        attach: draft.attach ?? '',
        create_time: timeOf(draft, now),
        departname: draft.from ?? '',
        level: draft.level ?? level,
        mem_id,
        mem_code: uniquecode,
        type_id: type?.id ?? 0,
        upfrom: 0,
        open: draft.open ?? false,
      }
    }
  // No menu is passed on, so the lookup uses menu 0, which none of `TYPES` has.
  const ofBureau = (account: string, firstId: number, drafts: typeof CITY_NOTICES) =>
    drafts.map((draft, at) => ({
      ...writtenBy(account, firstId)(draft, at),
      depart: draft.depart,
      scope: draft.scope,
    }))
  // The ages run from 18 days for the first to 18 + 17 * 8 = 154 days for the last, all of them
  // beyond the 9 days that is the largest numeric age in `NOTICES`.
  const older = OLDER_NOTICES.map((draft, at) => ({ ...draft, age: 18 + at * 8 }))
  const { year, month } = calendar(now)
  // The first text belongs to the current month, and each further one to the month before. In
  // January the month passed to `timeAt` goes 1, 0, -1, -2, so this relies on `timeAt` carrying
  // into the previous year.
  const calendars = CALENDARS.map((text, back) => {
    const firstDay = timeAt(year, month - back)
    // The month is read back from the date, since `month - back` can be 0 or less.
    const title = `${calendar(firstDay).month}月行事历`
    // `timeOf` multiplies this age by `DAY` again and so returns to the first day of the month;
    // its rounding removes the error of the division.
    return { title, text, type: '行事历', age: (now - firstDay) / DAY }
  })

  // From 14 days for the first to 14 + 13 * 3 = 53 for the last, so these are older than each of
  // `CITY_NOTICES`. Scope 0 keeps them inside the bureau.
  const inHouse = IN_HOUSE.map(([depart, from, title, text], at) => ({
    ...{ depart, from, title, text },
    age: 14 + at * 3,
    scope: 0,
  }))

  // Ids count up from the number given here, so a list must not grow into the next range. The two
  // bureaus share one table: the first now fills 701 to 719 and has to stay below 751, or looking
  // up a notice by id would become ambiguous.
  return {
    announcements: [...NOTICES, ...older, ...calendars].map(writtenBy('office', 501, MENUS.notice)),
    checks: CHECKS.map(writtenBy('leader', 601, MENUS.check)),
    posts: POSTS.map((draft) => ({ ...draft, open: true })).map(writtenBy('teacher', 801)),
    safety: SAFETY.map(writtenBy('admin', 901, MENUS.safety)),
    bureauNotices: [
      ...ofBureau('bureau', 701, [...CITY_NOTICES, ...inHouse]),
      ...ofBureau('bureau2', 751, DISTRICT_NOTICES),
    ],
  }
}
