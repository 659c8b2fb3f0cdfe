/*
 * Builds the demo's lesson library: one richly filled lesson, a plain set made from `MODULES`, and
 * some courses with special traits such as another school, an earlier year or a collector. The
 * inner `course` function makes them all, filling in whatever a caller leaves out. Dates, ratings
 * and ids depend on the order of its calls, so a course added in the middle changes those after
 * it.
 */
import {
  DAY,
  HOUR,
  list,
  MINUTE,
  named,
  nextId,
  SAMPLES,
  scene,
  SCHOOL_ID,
  staffOf,
  startOfDay,
  SUBJECTS,
  termAt,
} from '../core/index.ts'
import type { School } from '../core/index.ts'
import { imageOf, pastReactions } from './resources.ts'
import type { Course, Entry } from './resources.ts'

/**
 * The `id` is missing because `course` assigns it, which lets the same draft serve several
 * courses.
 */
type Draft = Omit<Entry, 'id'>

const FILM = '/uploads/video/pendulum.mp4'
const DAMAGED = '/uploads/file/spring-slides.pptx'
/** The address of a missing file, to show how the app handles it. */
const LOST = '/uploads/file/spring-marks.xlsx'

/**
 * Files and media are written as "address,label", with "|" between several. `reskey` runs from 1
 * to 5, the numbers that `KEYWORDS` in courses.ts gives to the sections.
 */
const SPRING: Draft[] = [
  {
    reskey: 1,
    describtion: '预习导学',
    doc: '<p>朗读课文两遍，圈出不认识的字词。</p><p>想一想：作者描绘了哪几幅春景图？试着给每一幅起个名字。</p>',
    tutorial: `${SAMPLES.film},预习指导|${FILM},朗读指导`,
  },
  { reskey: 1, describtion: '课前微课', video: `${SAMPLES.film},走近春天`, fliped: 1 },
  {
    reskey: 2,
    describtion: '教案与课件',
    file: `${SAMPLES.office},教学设计|${DAMAGED},课堂课件|${LOST},朗读评分表|${scene('planting')},板书照片`,
    tutorial: `${FILM},说课`,
  },
  { reskey: 3, describtion: '课文朗读', audio: `${SAMPLES.sound},配乐` },
  { reskey: 3, describtion: '校园里的春天', image: imageOf(scene('planting'), scene('campus')) },
  {
    reskey: 4,
    describtion: '延伸阅读',
    web: JSON.stringify({ 写景散文选读: 'https://example.org/reading' }),
  },
  { reskey: 5, describtion: '课后练习', file: `${SAMPLES.pdf},练习单` },
]

const usualEntries = (title: string): Draft[] => [
  { reskey: 1, describtion: '学习目标', doc: `<p>预习“${title}”，记下两个想在课上讨论的问题。</p>` },
  { reskey: 2, describtion: '教学设计', file: `${SAMPLES.office},${title}教案` },
]

/** Grade, subject, module and its lessons. */
const MODULES: [number, number, string, string][] = [
  [8, 1, '四季美景', '济南的冬天,雨的四季,古代诗歌四首'],
  [8, 1, '至爱亲情', '秋天的怀念,散步,散文诗二首'],
  [8, 1, '学习生活', '从百草园到三味书屋,往事依依,再塑生命的人,《论语》十二章'],
  [8, 1, '人生之舟', '纪念白求恩,回忆我的母亲,梅岭三章,诫子书,植树的牧羊人'],
  [8, 2, '有理数', '正数和负数,数轴,有理数的加法'],
  [8, 3, 'My School', 'My School Day,My Favourite Subject'],
  [9, 1, '山川之美', '三峡,答谢中书书'],
  [10, 1, '游目骋怀', '岳阳楼记,醉翁亭记'],
  [4, 1, '金秋时节', '秋天的雨,铺满金色巴掌的水泥道'],
  [4, 2, '时、分、秒', '秒的认识'],
  [4, 14, '水和空气', '水到哪里去了'],
  [1, 1, '语言活动', '小兔乖乖,认识我自己'],
]

/** Ratings by earlier readers, assigned to the courses in turn. */
const PAST_STARS = [
  [5, 4, 4],
  [5, 5, 4, 5, 4],
  [4, 5, 4, 3],
  [5, 5],
]

export function seedCourses(school: School): Course[] {
  // Plain text under a .pptx name: it lacks the "PK" at the start of a zipped file, so the convert
  // endpoint finds it but refuses it. `LOST` is deliberately not stored here.
  school.files.put(DAMAGED, 'the upload broke off here')
  const [teacher, colleague, leader] = ['teacher', 'colleague', 'leader'].map(
    (nick) => named(school, nick).name,
  )
  const staff = staffOf(school, SCHOOL_ID)
  /** One of the teachers of a subject, a different one for each turn. */
  const teacherOf = (subject_id: number, turn: number) => {
    const names = staff
      .filter(({ subject_ids }) => list(subject_ids).includes(`${subject_id}`))
      .map(({ name }) => name)
    // If nobody teaches the subject, `turn % 0` is NaN and the lookup gives undefined, so the
    // colleague steps in.
    return names[turn % names.length] ?? colleague
  }
  const today = startOfDay(school.clock.now())
  let turns = 0

  const course = (title: string, own: Partial<Course>, entries = usualEntries(title)): Course => {
    // Counts every course, not just those that use the default date. The lessons of `MODULES` are
    // built before the returned array and take the first turns.
    const turn = turns++
    // Falls 3 to 12 days back, between 13:00 and 17:59. Turn 7 gives 10 days ago, 15:00 plus 119 %
    // 60 = 59 minutes, so 15:59.
    const afternoon = today - (3 + (turn % 10)) * DAY + (13 + (turn % 5)) * HOUR + ((turn * 17) % 60) * MINUTE
    // These two are read from `own` early because the textbook version and the school year are
    // derived from them. The other fields of `own` simply override the defaults in the last
    // spread.
    const { subject_id = 1, create_time = afternoon } = own
    return {
      ...{ id: nextId(school), title, plan_name: title, module_name: '四季美景', grade_id: 8, subject_id },
      ...{ school_id: SCHOOL_ID, mem_name: teacher, share: 1, good: 0, collectors: {}, create_time },
      version_id: SUBJECTS.find(({ value }) => value === subject_id)?.version_id ?? 0,
      year: termAt(create_time).year,
      semester: 0,
      list: entries.map((entry) => ({ ...entry, id: nextId(school) })),
      ...pastReactions(PAST_STARS[turn % PAST_STARS.length]!),
      ...own,
    }
  }

  // The first lesson of each module is shared and featured. A third one is moved back 380 days,
  // more than a year, so that it belongs to an earlier school year and the year filter has
  // something to find.
  const lessons = MODULES.flatMap(([grade_id, subject_id, module_name, titles]) =>
    titles.split(',').map((title, index) =>
      course(title, {
        ...{ grade_id, subject_id, module_name, mem_name: teacherOf(subject_id, index) },
        ...(index === 0 && { share: 2, good: 1 }),
        ...(index === 2 && { create_time: school.clock.now() - 380 * DAY, semester: 1 }),
      }),
    ),
  )
  // Shared courses of another school, which the demo school sees only in the shared or featured
  // lists.
  const elsewhere = { school_id: 103, mem_name: '沈知远', share: 2 }
  const featured = { share: 2, good: 1 }
  const sets = { ...featured, grade_id: 11, subject_id: 2, module_name: '集合', mem_name: leader }
  const lastYear = { create_time: school.clock.now() - 380 * DAY }
  // Maps the member's code to the time of collecting, the form that `collectTime` in courses.ts
  // reads.
  const keptBy = (account: string) => ({ [named(school, account).uniquecode]: school.clock.now() - 5 * DAY })
  // The three courses titled "春" appear as one lesson with three versions, as `groupsOf` merges by
  // title. An empty list of entries, as for the writing lesson, replaces the usual two.
  return [
    course('春', { ...pastReactions([5, 4, 4]), plan_name: '春（朗读与赏析）', share: 2, good: 1 }, SPRING),
    course('春', { plan_name: '春（写景的顺序）', mem_name: leader, share: 2 }),
    course('春', { ...elsewhere, plan_name: '春（比喻的妙用）' }),
    course('写作：热爱生活', { module_name: '写作' }, []),
    ...lessons,
    course('猫', { ...elsewhere, module_name: '动物与人' }),
    course('皇帝的新装', {
      ...elsewhere,
      module_name: '想象之翼',
      good: 1,
      collectors: keptBy('parent'),
    }),
    course('背影', {
      ...featured,
      ...lastYear,
      grade_id: 9,
      module_name: '人间真情',
      mem_name: leader,
      collectors: keptBy('teacher'),
    }),
    course('A&B #1', sets),
    course('集合与集合运算', { ...sets, ...lastYear }),
  ]
}
