// The evidence that the demo's schools and bureaus have submitted.
import { SAMPLES } from '../core/index.ts'
import { paragraphs, picture } from '../office/seed/html.ts'
import type { Evidence } from './tables.ts'

/**
 * Builds an attachment in the form “path,name”: withFile('会议纪要') gives the path of the sample, a
 * comma and “会议纪要.docx”. All these attachments open the same sample document and differ just in
 * the name shown. The result is an object, so it can stand alone as a draft's last element or be
 * spread together with other fields.
 */
const withFile = (name: string) => ({ attach: `${SAMPLES.office},${name}.docx` })
/**
 * Class fields shared by many drafts. They are also given to drafts on music, art, experiments and
 * mental health, so they don't follow from the project a draft is filed under. The drafts hold
 * this very object, not copies: changing it through one draft would change the others, so spread
 * it to add fields, as the lesson plan with an attachment does.
 */
const CHINESE = { grade_id: 8, subject_id: 1, version_id: 1 }
/**
 * Same grade as CHINESE but another subject and version; the one draft that uses it is by
 * “colleague”.
 */
const ENGLISH = { grade_id: 8, subject_id: 3, version_id: 2 }
/**
 * Has no version_id, unlike the two above, so drafts with it leave that field to whoever turns
 * them into evidence. All of these drafts are by “leader”.
 */
const MATHS = { grade_id: 9, subject_id: 2 }

/**
 * The first four elements are all strings, so the compiler won't notice if two of them are
 * swapped. The author is an account key such as “teacher” or “office”, not a person's name, and
 * the content is already marked up by paragraphs and picture. A project may occur several times,
 * even with the same author, so the pair doesn't identify a draft. The last element holds whatever
 * differs per draft, such as class fields or an attachment.
 */
type Draft = [project: string, author: string, title: string, content: string, more?: Partial<Evidence>]
/**
 * A shorter draft for units whose filings need no author of their own: whoever reads it has to
 * supply one. The line is plain text, not yet wrapped by paragraphs as the content of a Draft is.
 */
export type Filing = [project: string, title: string, line: string]

/** From 青禾实验学校 to the city's bureau. */
export const OWN_SCHOOL: Draft[] = [
  [
    '德育工作',
    'teacher',
    '“我为校园添新绿”劳动实践',
    paragraphs('七年级各班认领苗圃，分组完成栽种和养护记录。') + picture('planting'),
  ],
  [
    '实验管理',
    'teacher',
    '“豆芽成长记”观察实验',
    paragraphs('分组改变光照和水量，每天测量并写观察日记。') + picture('science'),
    CHINESE,
  ],
  [
    '音乐',
    'teacher',
    '班级合唱《茉莉花》排练小结',
    paragraphs('分两个声部练习，午间排练八次，全班参加。') + picture('choir'),
    CHINESE,
  ],
  [
    '心理健康',
    'teacher',
    '考前减压主题班会',
    paragraphs('用“烦恼回收箱”收集压力，小组互相出主意。'),
    CHINESE,
  ],
  ['美术', 'teacher', '古诗配画作业展', paragraphs('选一首学过的古诗配画，展出作品二十四幅。'), CHINESE],
  [
    '德育工作',
    'leader',
    '班主任工作例会纪要',
    paragraphs('交流家访情况，确定下月主题班会的安排。'),
    withFile('会议纪要'),
  ],
  ['安全管理', 'office', '消防疏散演练记录', paragraphs('全校师生在2分40秒内撤至操场，无人受伤。')],
  [
    '德育工作',
    'office',
    '文明礼仪周总结',
    paragraphs('评出文明班级六个，礼仪标兵二十四名。') + picture('campus'),
  ],
  [
    '心理健康',
    'office',
    '心理辅导室开放安排',
    paragraphs('每天午休和放学后开放，学生可以自己预约。'),
    withFile('值班表'),
  ],
  ['党建工作', 'office', '主题党日活动记录', paragraphs('党员教师到社区开展义务辅导，共三十二人参加。')],
  ['实验管理', 'office', '实验室开放登记', paragraphs('物理、化学和生物实验室每周各开放两个下午。')],
  ['法治建设', 'leader', '法治副校长进课堂', paragraphs('围绕防范校园欺凌，为七、八年级各讲一课。')],
  ['安全管理', 'teacher', '上下学路上的安全班会', paragraphs('各组画出回家路线，标出要小心的路口。')],
  ['后勤管理', 'office', '食堂月度检查记录', paragraphs('留样、消毒和进货台账齐全，更换了两台灭蝇灯。')],
  ['美术', 'office', '校园书画长廊布展', paragraphs('按年级轮换，每月换一次作品。') + picture('library')],
  ['干部队伍', 'office', '中层干部述职安排', paragraphs('各处室负责人依次述职，教职工代表现场评议。')],
  [
    '心理健康',
    'leader',
    '学生个别谈心记录',
    paragraphs('与十二名学生谈心，其中两名请心理老师继续跟进。'),
    MATHS,
  ],
  ['家校共育', 'leader', '家长委员会会议纪要', paragraphs('商定了课后服务的时段和校门口的护学轮值。')],
  ['家校共育', 'teacher', '家访小结', paragraphs('走访十二户家庭，重点了解作息和亲子沟通。')],
  ['校园文化', 'leader', '班级文化墙评比结果', paragraphs('各班自定主题布置，评出一等奖四个。')],
  ['体育健康', 'leader', '学生体质健康测试情况', paragraphs('合格率97.2%，优良率比上学年提高4个百分点。')],
  [
    '备课',
    'teacher',
    '写景散文单元教学设计',
    paragraphs('目标：把握重音和停连，品味比喻与拟人。', '过程：范读、圈画、仿写、互评。'),
    { ...CHINESE, ...withFile('单元教案') },
  ],
  [
    '备课',
    'colleague',
    'My School Day 教学设计',
    paragraphs('用作息表引出时间表达，两人一组完成采访。'),
    ENGLISH,
  ],
  [
    '教研活动',
    'teacher',
    '语文组集体备课记录',
    paragraphs('研讨整本书阅读的课时分配，统一了阅读任务单。'),
    CHINESE,
  ],
  ['听课评课', 'teacher', '《散步》听课笔记', paragraphs('提问有梯度，朗读的时间可以再多一些。'), CHINESE],
  ['听课评课', 'leader', '“一次函数”听课笔记', paragraphs('情境贴近生活，板书完整，练习分了层次。'), MATHS],
  [
    '公开课',
    'teacher',
    '《秋天的怀念》公开课',
    paragraphs('同组教师全程听课，课后说课并交流修改意见。'),
    CHINESE,
  ],
  [
    '作业管理',
    'teacher',
    '七年级作业公示情况',
    paragraphs('各科作业每日公示，书面作业平均用时70分钟。'),
    CHINESE,
  ],
  [
    '实验管理',
    'leader',
    '用频率估计概率的实验课',
    paragraphs('每组抛硬币二百次，把数据汇总成折线图。'),
    MATHS,
  ],
  ['教学质量', 'teacher', '期中语文质量分析', paragraphs('基础题得分率较高，文言文阅读仍需加强。'), CHINESE],
  ['教学质量', 'leader', '期中数学质量分析', paragraphs('几何证明失分较多，已安排分层练习。'), MATHS],
]

/** The topics on which each neighbouring school sends a report to the city's bureau. */
export const SELF_CHECKED = [
  ...['党建工作', '法治建设', '德育工作', '安全管理', '后勤管理', '干部队伍', '家校共育', '体育健康'],
  ...['校园文化', '教学质量', '实验管理', '音乐', '美术', '心理健康'],
]
/**
 * Varies the report by at alone, so the same number gives the same text on every run. The score
 * runs from 90 to 96 and starts over after seven: at = 6 gives 96, at = 7 gives 90 again. Odd
 * numbers get the sentence about three points to improve, even ones the sentence about complete
 * files, so at = 9 yields 92 points with points to improve. Score and sentence together repeat
 * after 14 steps. Pass whole numbers from 0 up, since a negative remainder would push the score
 * below 90.
 */
export const selfCheck = (project: string, at: number): Partial<Evidence> => ({
  title: `${project}自查报告`,
  content: paragraphs(
    `对照细则逐条自查，自评${90 + (at % 7)}分。`,
    at % 2 ? '需要改进的三处已明确负责人和完成时间。' : '各项材料齐全，原件存放在学校档案室。',
  ),
  ...withFile('自查表'),
})

/** From the district's bureau to the city's. */
export const DISTRICT_BUREAU: Filing[] = [
  ['安全管理', '全区校园安全专项检查通报', '检查学校二十六所，发现隐患四十一处，已整改三十八处。'],
  ['德育工作', '全区德育工作交流会纪要', '六所学校介绍经验，会后到现场观摩了劳动基地。'],
  ['党建工作', '学校党组织结对共建情况', '城区学校与乡村学校结成九对，每月开展一次活动。'],
  ['法治建设', '法治副校长配备情况', '全区中小学均已配备，每学期进校授课不少于两次。'],
  ['后勤管理', '学校食堂明厨亮灶建设', '全区学校食堂全部接入，家长可以在线查看。'],
  ['干部队伍', '中小学校长任期考核情况', '考核校长二十六人，结果已反馈本人和学校。'],
  ['家校共育', '家庭教育指导站建设情况', '建成指导站十二个，每周六上午接待家长。'],
  ['体育健康', '中小学生体质抽测结果', '抽测一千二百人，合格率96.1%，视力不良率有所下降。'],
  ['校园文化', '“一校一品”评选结果', '评出特色项目八个，将在全区巡回展示。'],
  ['教学质量', '全区学业质量监测报告', '小学科学和初中英语进步明显，报告已发至各校。'],
  ['实验管理', '实验操作考查准备情况', '设考点四个，器材清点完毕，监考教师已培训。'],
  ['音乐', '中小学生合唱展演结果', '二十二支队伍参演，推荐三支参加市级展演。'],
  ['美术', '学生书画作品巡展', '展出作品一百六十件，在五个社区轮流展出。'],
  ['心理健康', '专职心理教师配备情况', '全区共有专职教师十九人，小规模学校由片区统筹。'],
  ['备课', '片区集体备课安排', '全区分四个片区，每两周集中备课一次。'],
  ['教研活动', '小学语文联片教研记录', '围绕习作单元磨课，三位教师同课异构。'],
  ['听课评课', '教研员进校听课汇总', '共听课八十六节，优质课占三成，意见已当面反馈。'],
  ['公开课', '全区课堂教学展评结果', '评出一等奖十二节，课例将上传资源库。'],
  ['课堂教学', '“学为中心”课堂改革进展', '首批八所学校试行，教师培训已完成两轮。'],
  ['作业', '作业总量抽查情况', '抽查十所学校，书面作业用时均未超过规定。'],
]

/** From the district's primary school and kindergarten to the district's bureau. */
export const DISTRICT_SCHOOLS: Record<number, Filing[]> = {
  102: [
    ['安全管理', '校门口护学岗值守记录', '早晚各两名教师值守，家长志愿者按周轮换。'],
    ['德育工作', '红领巾广播站开播', '每周三次，稿件由各中队轮流采写。'],
    ['政策落实', '课后服务开展情况', '开设十二个兴趣小组，参加学生占八成。'],
    ['课堂教学', '低年级识字教学观摩', '两位教师执教，课后分组评议。'],
    ['公开课', '“认识钟表”公开课', '学生自制钟面，边拨边说时间。'],
    ['作业', '低年级不留书面作业的落实情况', '改为朗读、家务和户外活动，由家长打卡。'],
    ['图书管理', '班级图书角更新', '每班新增绘本三十册，由图书管理员登记借阅。'],
    ['学生社团', '剪纸社作品展', '展出作品四十六幅，评出“小巧手”十名。'],
  ],
  105: [
    ['安全管理', '接送卡使用情况', '凭卡接送，临时换人须由家长电话确认。'],
    ['德育工作', '“自己的事情自己做”主题周', '穿衣、叠被、收玩具，每天一件小事。'],
    ['政策落实', '幼小衔接活动安排', '大班参观小学，和一年级同学一起上了一节课。'],
    ['课堂教学', '区域活动观察记录', '重点观察建构区，记录孩子的合作和表达。'],
    ['图书管理', '绘本借阅登记', '每周五借、周一还，本月借出一百八十册。'],
    ['学生社团', '小足球兴趣班小结', '每周两次，以游戏为主，三十名孩子参加。'],
  ],
}
