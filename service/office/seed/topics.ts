/*
 * Creates the sample topics of the teaching office, with recitations, pictures, sound and film.
 * The drafts hold only what differs from topic to topic, and the last step adds ids, dates and
 * defaults. The sound file has to be stored before the drafts are built, because the first
 * question contains its address. The order of the drafts matters: it decides how old a topic is.
 */
import { DAY, HOUR, named, nextId, SAMPLES, SCHOOL_ID, startOfDay, wavOf } from '../../core/index.ts'
import type { School } from '../../core/index.ts'
import type { Topic } from '../tables.ts'
import { paragraphs, picture } from './html.ts'

/**
 * The texts have no sensible default, so a draft must have them; other columns are optional and
 * replace the defaults.
 */
type Draft = Pick<Topic, 'type' | 'title' | 'question' | 'answer' | 'analysis'> & Partial<Topic>

export function seedTopics(school: School): Topic[] {
  const now = school.clock.now()
  const codeOf = (account: string) => named(school, account).uniquecode
  // The app only plays recitations whose address ends in "mp3". Players detect the real format themselves.
  const reading = school.files.put('/uploads/audio/spring-dawn.mp3', () => wavOf([0, 3, 5, 7, 5, 3, 5, 0]))
  // `reading` has three parts separated by `##`: the lines, the lines with an F for each blank,
  // and a group of options for each blank. In the first topic, three blanks meet three groups, and
  // T follows the right character: 眠T, 啼T, 落T.
  const drafts: Draft[] = [
    {
      type: 2,
      title: '春晓',
      question: `${paragraphs('春眠不觉晓，处处闻啼鸟。', '夜来风雨声，花落知多少。')}${picture('planting')}<p><audio src="${reading}" controls></audio></p>`,
      answer: paragraphs('晓：天刚亮的时候。', '闻：听见。'),
      analysis: paragraphs('诗人不写看到的春色，只写醒来时听到的鸟鸣和想起的风雨。'),
      reading:
        '春眠不觉晓#处处闻啼鸟#夜来风雨声#花落知多少##春F不觉晓#处处闻F鸟#夜来风雨声#花F知多少##日眠T明棉#提蹄啼T题#洛络骆落T',
    },
    {
      type: 3,
      title: '为什么说“温故而知新”',
      question: paragraphs('结合自己的一次复习经历，说说“故”里怎样生出“新”。'),
      answer: paragraphs('旧知识和新的经验相遇，会带来新的理解。'),
      analysis: paragraphs('先解释字义，再举例，最后回到观点。'),
      classids: String(named(school, 'teacher').classes[0].class_id),
    },
    {
      type: 1,
      title: '纸质书会消失吗',
      question: paragraphs('用两百字写出你的看法，至少给出一条理由。') + picture('library'),
      answer: paragraphs('观点明确、理由具体即可。'),
      analysis: paragraphs('可以从阅读习惯、保存和价格几方面比较。'),
    },
    {
      type: 2,
      title: '登鹳雀楼',
      question: `${paragraphs('白日依山尽，黄河入海流。', '欲穷千里目，更上一层楼。')}${picture('campus')}<p><video src="${SAMPLES.film}" controls></video></p>`,
      answer: paragraphs('穷：尽，看到尽头。'),
      analysis: paragraphs('前两句写所见，后两句写所想。'),
      // Invalid on purpose: two blanks but only one group of options, so that no test can be created.
      reading: '白日依山尽#黄河入海流##白日F山尽#黄河入海F##衣依T一',
    },
    {
      type: 3,
      title: '一张纸对折十次有多厚',
      question: paragraphs('先猜一猜，再动手折，最后写出算式。'),
      answer: paragraphs('每折一次厚度加倍，十次后是原来的1024倍。'),
      analysis: paragraphs('从2、4、8开始找规律，用乘方表示。'),
      ...{ mid: codeOf('leader'), grade_id: '9', subject_id: 2 },
    },
    {
      type: 2,
      title: 'The Four Seasons',
      question: paragraphs('Spring is green, summer is bright.', 'Autumn is gold, winter is white.'),
      answer: paragraphs('bright：明亮的。', 'gold：金色的。'),
      analysis: paragraphs('每句一个季节、一种颜色，读出停顿和韵脚。'),
      ...{ mid: codeOf('colleague'), grade_id: '9,10', subject_id: 3 },
    },
    {
      type: 1,
      title: '垃圾分类从谁做起',
      question: paragraphs('和家人商量后，写下你家能做到的一件事。'),
      answer: paragraphs('事情具体、说得清理由即可。'),
      analysis: paragraphs('可以从厨房、书桌和快递盒说起。'),
      ...{ mid: codeOf('office'), grade_id: '4,5,6,7' },
    },
  ]
  // The first draft starts today, the next one yesterday, and so on: the third, at index 2, gets a
  // `date` two days before today's midnight. All of them end on the same day. The draft is spread
  // last, or the defaults would overwrite its own author, grades and classes.
  return drafts.map((draft, index) => ({
    id: nextId(school),
    school_id: SCHOOL_ID,
    mid: codeOf('teacher'),
    grade_id: '8',
    subject_id: 1,
    classids: '',
    reading: '',
    date: startOfDay(now) - index * DAY,
    end_time: startOfDay(now) + 3 * DAY,
    create_time: now - index * DAY - HOUR,
    ...draft,
  }))
}
