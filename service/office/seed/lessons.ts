import { DAY, named, nextId, SAMPLES, scene, SCHOOL_ID, startOfDay, termAt } from '../../core/index.ts'
import type { School } from '../../core/index.ts'
import { planFields } from '../plans.ts'
import type { Plan, Resource } from '../tables.ts'
import { chaptersOf } from '../textbooks.ts'
import { pastHour } from './dates.ts'
import { paragraphs } from './html.ts'

const NO_CONTENT = { doc: '', image: '', audio: '', video: '', file: '', web: '' }

type Draft = [Plan, type: string, groups: string, describtion: string, Partial<Resource>]

export function seedLessons(school: School) {
  const now = school.clock.now()
  const plan = (account: string, daysAgo: number, type: number, titlename: string, lesson?: number): Plan => {
    const { mem_id, grade_ids, subject_ids } = named(school, account)
    const update_time = pastHour(now, daysAgo + 1, 15 + (daysAgo % 7) / 3)
    const book = {
      ...termAt(daysAgo > 300 ? update_time : now),
      grade_id: Number(grade_ids) || 8,
      subject_id: Number(subject_ids) || 1,
    }
    const chapter = lesson === undefined ? undefined : chaptersOf(book)[lesson]
    const title_id = type === 1 ? chapter?.title_id : chapter?.module_id
    const fields = planFields({
      ...book,
      type,
      titlename,
      title_id,
      version_id: book.subject_id === 1 ? 1 : 2,
    })
    return { ...fields, id: nextId(school), school_id: SCHOOL_ID, mem_id, status: 1, rate: 0, update_time }
  }
  const plans = [
    { ...plan('teacher', 0, 1, '朗读与品析', 0), rate: 5 },
    { ...plan('colleague', 1, 1, 'My School Day', 0), rate: 4 },
    { ...plan('teacher', 3, 2, '整理与复习', 0), rate: 4 },
    { ...plan('teacher', 6, 5, '期末古诗文复习'), status: 0 },
    plan('teacher', 365, 6, '名著导读：《西游记》'),
    plan('teacher', 20, 4, '期中试卷讲评'),
    plan('teacher', 45, 3, '月考作文讲评'),
    // This type can no longer be chosen.
    { ...plan('teacher', 370, 6, '暑期阅读指导'), type: 9 },
    plan('leader', 2, 1, '例题与变式', 1),
    plan('leader', 18, 4, '期中试卷讲评'),
    plan('admin', 5, 6, '国旗下的一课'),
  ]
  const resources = drafts(plans).map(([chapter, type, res_group, describtion, fields], index): Resource => {
    const { mem_id, title_id, year, semester, grade_id, subject_id } = chapter
    return {
      ...{ id: nextId(school), school_id: SCHOOL_ID, plan_id: chapter.id, mem_id, title_id, year, semester },
      ...{ type, res_group, reskey: Number(res_group.at(-1)), describtion, fliped: 0, looks: 0 },
      ...{ grade_id, subject_id, gradeids: String(grade_id), classids: '' },
      starttime: startOfDay(chapter.update_time) + DAY,
      endtime: startOfDay(chapter.update_time) + 7 * DAY,
      create_time: chapter.update_time - index * 60,
      ...NO_CONTENT,
      ...fields,
    }
  })
  return { plans, resources }
}

function drafts([lesson, english, unit]: Plan[]): Draft[] {
  const images = JSON.stringify({
    0: { url: scene('planting'), name: '校园一角' },
    1: { url: scene('winter'), name: '雪后' },
  })
  const worksheet = `${SAMPLES.pdf},练习单`
  return [
    [
      lesson,
      '0',
      '1',
      '预习提纲',
      { doc: paragraphs('朗读课文两遍，标出生字词。', '找出你最喜欢的一句，写下理由。') },
    ],
    [lesson, '1', '2', '看图说话', { image: images }],
    [lesson, '2', '1,2', '朗读配乐', { audio: `${SAMPLES.sound},配乐` }],
    [lesson, '3', '1', '微课：景物描写的顺序', { video: `${SAMPLES.film},微课`, fliped: 1 }],
    [lesson, '4', '3', '课后复习计划', { file: `${SAMPLES.office},复习计划` }],
    [
      lesson,
      '6',
      '3',
      '拓展阅读',
      { web: JSON.stringify({ 写景散文选读: 'https://example.com/reading' }), reskey: 4 },
    ],
    [
      unit,
      '0,1,4',
      '2,3',
      '单元知识梳理',
      { doc: paragraphs('比较本单元各篇课文的写法，完成表格。'), image: images, file: worksheet },
    ],
    [lesson, '5', '2', '课前引语', { quote: '一年之计在于春。' }],
    [english, '4', '3', 'Unit 3 练习单', { file: worksheet }],
  ]
}
