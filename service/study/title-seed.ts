import { DAY, nextId, SAMPLES, scene, wavOf } from '../core/index.ts'
import type { School } from '../core/index.ts'
import { imageOf, pastReactions } from './resources.ts'
import type { Entry, Title } from './resources.ts'

type Draft = Omit<Entry, 'id'>
type Topic = Pick<Title, 'topic_type' | 'topic_id'>

const MIXED = { topic_type: 1, topic_id: 0 }
const READING = { topic_type: 0, topic_id: 7 }
const PICTURE_BOOK = { topic_type: 0, topic_id: 17 }
/** A kind of content for which the app has no page. */
const QUIZ = { topic_type: 0, topic_id: 9 }

const TUNE = [0, 2, 4, 7, 9, 7, 4, 2]

export function seedTitles(school: School): Title[] {
  let clips = 0
  const page = (describtion: string, picture: string): Draft => {
    const pitch = clips++
    const sound = () => wavOf(TUNE.map((note) => note + (pitch % 5)))
    const audio = school.files.put(`/uploads/audio/reading${pitch}.wav`, sound)
    return { describtion, image: imageOf(scene(picture)), audio }
  }

  /** A picture book, with a short sound for each picture. */
  const spread = (describtion: string, ...pictures: string[]): Draft => {
    const audio = pictures.map((picture) => {
      const first = clips++ % (TUNE.length - 1)
      const url = school.files.put(`/uploads/audio/book${clips}.wav`, () =>
        wavOf(TUNE.slice(first, first + 2)),
      )
      return `${url},${picture}`
    })
    return { describtion, image: imageOf(...pictures.map(scene)), audio: audio.join('|') }
  }

  const module = (subject_id: number, module_name: string, topic: Topic, titles: Record<string, Draft[]>) => {
    const module_id = nextId(school)
    return Object.entries(titles).map(([title_name, entries], index) => ({
      ...{ id: nextId(school), title_name, subject_id, module_id, module_name, ...topic },
      ...pastReactions([5, 5, 4].slice(index)),
      school_name: '青禾市教研室',
      create_time: school.clock.now() - (60 - index) * DAY,
      list: entries.map((entry) => ({ ...entry, id: nextId(school) })),
    }))
  }

  return [
    ...module(1, '古诗诵读', READING, {
      春晓: [page('春晓·范读', 'planting'), page('春晓·跟读', 'campus')],
      江雪: [page('江雪·范读', 'winter'), page('江雪·跟读', 'library')],
      咏柳: [page('咏柳·范读', 'campus')],
    }),
    ...module(1, '传统节日', MIXED, {
      清明: [
        { describtion: '清明的由来', doc: '<p>清明既是节气，也是节日。人们在这一天扫墓、踏青、插柳。</p>' },
        { describtion: '植树踏青', image: imageOf(scene('planting')) },
        { describtion: '学习单', file: `${SAMPLES.pdf},清明学习单|${SAMPLES.office},活动方案` },
      ],
      冬至: [
        { describtion: '白天最短的一天', video: `${SAMPLES.film},太阳的高度` },
        { describtion: '数九歌', audio: `${SAMPLES.sound},数九歌` },
        { describtion: '更多资料', web: JSON.stringify({ 二十四节气: 'https://example.org/seasons' }) },
      ],
      重阳: [],
    }),
    ...module(1, '校园绘本', PICTURE_BOOK, {
      我们的合唱团: [spread('1_1_第一次排练', 'library', 'choir'), spread('1_2_上台啦', 'openday')],
      一起去种树: [spread('2_1_挖个小树坑', 'planting')],
      下雪的早晨: [spread('3_1_白色的操场', 'winter')],
    }),
    ...module(1, '诗配画', PICTURE_BOOK, {
      诗里的春天: [
        spread('1_1_咏柳', 'campus'),
        { ...spread('1_2_春晓', 'planting'), image: imageOf(scene('planting'), scene('campus')) },
      ],
    }),
    ...module(1, '科学绘本', PICTURE_BOOK, {
      小小实验家: [spread('1_1_会变色的水', 'science')],
      影子去哪儿了: [{ describtion: '2_1_正午的操场', image: imageOf(scene('track')) }],
    }),
    ...module(1, '字词闯关', QUIZ, { 形近字辨析: [] }),
    ...module(2, '图形的奥秘', MIXED, {
      三角形的内角和: [{ describtion: '动画演示', video: '/uploads/video/triangle.webm,内角和' }],
    }),
    ...module(3, '每日听读', READING, { 'At School': [page('Listen and repeat', 'library')] }),
    ...module(5, '校园歌曲', READING, { 放学路上: [page('旋律示范', 'choir')] }),
    ...module(6, '四季的颜色', MIXED, {
      冬日校园: [{ describtion: '作品欣赏', image: imageOf(scene('winter')) }],
    }),
  ]
}
