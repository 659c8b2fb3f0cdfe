/*
 * Builds the lesson tables a school starts with. Four courses supply the active authors and their
 * live lessons, while UNFINISHED and INACTIVE add rows in the other states. seedLessons numbers
 * authors and lessons by their position, and seedViewers then refers to lessons by these numbers.
 * Adding or moving an entry in a course can therefore change which lessons the seeded favourites
 * and watch records point to.
 */
import { named, SCHOOL_ID, staffOf, studentsOf } from '../core/index.ts'
import type { School } from '../core/index.ts'
import { AUTHOR, LESSON, newAuthor, UNREVIEWED } from './tables.ts'
import type { Author, Lesson, LessonTables } from './tables.ts'

const SUN = '/uploads/video/sun.mp4'
const PENDULUM = '/uploads/video/pendulum.mp4'
/** A video without a cover, as the service doesn't create covers for this format. */
const TRIANGLE = '/uploads/video/triangle.webm'

/**
 * What one teacher contributes: an author profile and the lessons, which share a video, a label
 * and a cover colour.
 */
interface Course {
  subject_id: number
  /**
   * A comma list, which getLabel splits into single tags.
   */
  label: string
  color: string
  /** the subject of the lessons' videos */
  film: string
  /**
   * Spread last over the new author record, so a field set here wins over the member's own nick or
   * avatar.
   */
  profile: Partial<Author>
  /** The lessons by album, each as "title：description". */
  albums: Record<string, string[]>
}

/**
 * The focus '3' follows the author with id 3, the English teacher, who is third in seedLessons'
 * list.
 */
const CHINESE: Course = {
  subject_id: 1,
  label: '语文,知识点精讲',
  color: '#8a4b38',
  film: SUN,
  profile: {
    note: '教语文十二年，每天三分钟，陪你读懂一首诗、写好一段话。',
    label: '古诗文,写作指导',
    focus: '3',
  },
  albums: {
    古诗三分钟: [
      '次北固山下：海日生残夜，好在哪里',
      '观沧海：虚实结合的写景方法',
      '天净沙秋思：九个名词画出一幅秋景',
      '夜雨寄北：一首诗里的两个时空',
    ],
    写作小课堂: [
      '细节描写：让人物动起来的方法',
      '作文开头：三种简洁的入题方法',
      '修改病句：先找主干，再看搭配',
    ],
  },
}

const MATHS: Course = {
  subject_id: 2,
  label: '数学,例题讲解',
  color: '#27594a',
  film: TRIANGLE,
  profile: {
    note: '一块黑板，一道好题，把思路讲明白。',
    label: '几何,函数',
    background: '/uploads/image/scene/library.jpg',
  },
  albums: {
    几何入门: [
      '三角形内角和：剪一剪，拼一拼，再证明',
      '全等三角形：五种判定方法怎么选',
      '勾股定理：用面积来证明的方法',
      '平行线：拐点问题添辅助线的方法',
    ],
    方程与函数: [
      '一次函数：看图象判断k和b',
      '二元方程组：两种消元方法',
      '因式分解：十字相乘的方法',
      '绝对值：在数轴上看距离',
    ],
  },
}

/**
 * The album '' holds lessons outside any album. They appear in the full list, but albumsOf leaves
 * the empty name out.
 */
const ENGLISH: Course = {
  subject_id: 3,
  label: '英语,语法',
  color: '#35508f',
  film: PENDULUM,
  profile: { note: '语法不用死记，放进句子里就懂了。', label: '语法,口语' },
  albums: {
    语法一点通: [
      '一般过去时：不规则动词的记忆方法',
      '现在完成时：since和for的区别',
      '宾语从句：语序、时态和引导词',
    ],
    '': ['自然拼读：见词能读的方法', '完形填空：从上下文找线索的方法', '连读与弱读：听懂日常对话'],
  },
}

const PHYSICS: Course = {
  subject_id: 12,
  label: '物理,实验演示',
  color: '#54447f',
  film: PENDULUM,
  profile: { note: '用身边的东西做实验。', label: '趣味实验' },
  albums: {
    身边的物理: [
      '单摆：摆得快慢和什么有关',
      '光的折射：筷子为什么弯了',
      '测量密度：排水求体积的方法',
      '串联与并联：识别电路的方法',
      '惯性：急刹车时人为什么前倾',
      '影子的长短：太阳高度的一天',
    ],
  },
}

/** The states of the class teacher's unpublished lessons. */
const UNFINISHED: [string, Partial<Lesson>][] = [
  ['陋室铭：托物言志怎么读', { draft: 0, status: LESSON.inReview }],
  ['爱莲说：衬托手法', { status: LESSON.inReview }],
  ['木兰诗：详略的安排', { status: LESSON.appealed, appeal: '已重新配音，请审核' }],
  ['论语十二章：学与思', { status: LESSON.rejected, reason: '声音太小，听不清讲解' }],
]

/**
 * These authors have a review_time of 0, so tablesOf doesn't approve them, not even the one in
 * review.
 */
const INACTIVE: [string, Partial<Author>][] = [
  ['office', { status: AUTHOR.suspended, reason: '多次上传重复视频' }],
  ['gate', { status: AUTHOR.banned, reason: '发布广告' }],
  ['dorm', { status: AUTHOR.suspended }],
  ['caretaker', { status: AUTHOR.banned }],
  ['colleague', { status: AUTHOR.inReview }],
]

const SEARCHES = ['勾股定理', '古诗', '一般过去时', '单摆', '作文开头', '全等三角形']

/**
 * The title goes into the SVG as it is, so it must not contain characters with a meaning in XML,
 * such as & or <.
 */
function drawCover(title: string, color: string): string {
  return `<svg xmlns="http://www.w3.org/2000/svg" width="640" height="640" viewBox="0 0 640 640">
    <rect width="640" height="640" fill="${color}"/>
    <circle cx="500" cy="110" r="170" fill="#fff" opacity=".08"/>
    <text x="320" y="330" font-family="sans-serif" font-size="64" fill="#fff" text-anchor="middle">${title}</text>
    <rect x="270" y="372" width="100" height="8" rx="4" fill="#f7d774"/>
  </svg>`
}

/**
 * Makes a live lesson, whose state a caller may override by spreading over it. The view count is
 * derived from the id, so it is the same on each start and lies between 40 and 459: id 1 gives 40
 * + 137 = 177, and id 4 gives 40 + 548 % 420 = 168.
 */
function lessonOf(school: School, id: number, author: Author, course: Course, description: string): Lesson {
  // The cover shows just the part before the full-width colon, such as 单摆.
  const [title = ''] = description.split('：')
  return {
    ...UNREVIEWED,
    id,
    lectureid: author.id,
    video: course.film,
    poster: school.files.put(`/uploads/lesson/cover-${id}.svg`, () => drawCover(title, course.color)),
    description,
    subject_id: course.subject_id,
    label: course.label,
    groupname: '',
    draft: 1,
    status: LESSON.live,
    topstatus: 0,
    looknum: 40 + ((id * 137) % 420),
  }
}

export function seedLessons(school: School): LessonTables {
  const staff = staffOf(school, SCHOOL_ID)
  // Matches a teacher whose one subject is English. The seeded staff must include one, as the
  // result is used unchecked.
  const englishTeacher = staff.find(({ subject_ids }) => subject_ids === '3')!
  // The order sets the author ids 1 to 4. CHINESE.focus depends on it, and so does teaching[0],
  // who gets the unfinished lessons.
  const teaching = [
    { member: named(school, 'teacher'), course: CHINESE },
    { member: named(school, 'leader'), course: MATHS },
    { member: englishTeacher, course: ENGLISH },
    { member: named(school, 'admin'), course: PHYSICS },
  ].map(({ member, course }, index) => ({
    course,
    author: { ...newAuthor(index + 1, member), status: AUTHOR.active, ...course.profile },
  }))

  // Alternate between the authors, so that the list mixes their subjects.
  const live = teaching
    .flatMap(({ author, course }) =>
      Object.entries(course.albums)
        .flatMap(([groupname, descriptions]) =>
          descriptions.map((description) => ({ groupname, description })),
        )
        .map((entry, turn) => ({ ...entry, author, course, turn })),
    )
    .sort((a, b) => a.turn - b.turn)
    .map(({ author, course, description, groupname }, index) => ({
      ...lessonOf(school, index + 1, author, course, description),
      groupname,
    }))
  // The sort by turn puts each course's first lesson in front, so live[0] is the first Chinese
  // lesson, live[1] the first maths one and live[3] the first physics one.
  Object.assign(live[0]!, { topstatus: 1 })
  Object.assign(live[1]!, { poster: '' })
  Object.assign(live[3]!, { poster: '' })

  // Ids go on after the live lessons: 27 of those make these 28 to 31. The state is spread after
  // lessonOf to replace its live status, and nobody has watched them yet.
  const unfinished = UNFINISHED.map(([description, state], index) => ({
    ...lessonOf(school, live.length + index + 1, teaching[0]!.author, CHINESE, description),
    ...state,
    looknum: 0,
  }))
  // Ids go on after the four teachers, from 5 to 9.
  const inactive = INACTIVE.map(([account, state], index) => ({
    ...newAuthor(teaching.length + index + 1, named(school, account)),
    ...state,
  }))
  return {
    authors: [...teaching.map(({ author }) => author), ...inactive],
    lessons: [...unfinished, ...live],
    ...seedViewers(school, live),
  }
}

function seedViewers(school: School, lessons: Lesson[]) {
  const code = (account: string) => named(school, account).uniquecode
  const memcode = code('student')
  // These come first in the favourites, so lesson 7 is favourite 1, lesson 10 is favourite 2 and
  // lesson 3 is favourite 3.
  const own = [7, 10, 3].map((lesson_id) => ({ lesson_id, memcode }))
  // The student is left out, as a member has at most one favourite for a lesson and the student's
  // are already in `own`.
  const classmates = studentsOf(school, named(school, 'teacher').classes[0]!.class_id)
    .map(({ uniquecode }) => uniquecode)
    .filter((uniquecode) => uniquecode !== memcode)
  // Ties favourites to views: 177 views give 177 / 20 = 8.85, which slice cuts to the first 8
  // classmates. A smaller class gives fewer.
  const others = lessons.flatMap(({ id, looknum }) =>
    classmates.slice(0, looknum / 20).map((classmate) => ({ lesson_id: id, memcode: classmate })),
  )
  return {
    // A favourite's id is also the id of some other lesson, as on a real service.
    favourites: [...own, ...others].map((favourite, index) => ({ id: index + 1, ...favourite })),
    looks: [10, 6, 7, 15].map((lesson_id, index) => ({
      id: index + 1,
      lesson_id,
      memcode,
      looktime: 6,
      total: 8,
    })),
    searches: ['student', 'parent', 'teacher']
      .flatMap((account) => SEARCHES.map((searchtxt) => ({ memcode: code(account), searchtxt })))
      .map((entry, index) => ({ id: index + 1, ...entry })),
  }
}
