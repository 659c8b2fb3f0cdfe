/*
 * Turns a fixed list of drafts into the mailbox's starting suggestions. A draft names its author
 * by account and its time as an age in hours; seedSuggestions looks the accounts up in the school,
 * counts the ages back from the school's clock and fills in what the draft leaves out.
 */
import { HOUR, hoursAgo, named, nextId, SAMPLES } from '../core/index.ts'
import type { School } from '../core/index.ts'
import { UNANSWERED } from './letters.ts'
import type { Suggestion } from './letters.ts'

type Draft = Pick<Suggestion, 'title' | 'type' | 'content'> &
  Partial<Suggestion> & { /** in hours */ age: number; by: string }

const media = (scene: string) =>
  `<p><video src="${SAMPLES.film}" controls></video></p><p><img src="/uploads/image/scene/${scene}.svg" alt="照片"></p>`

/**
 * letterOn in service/messages/seed.ts looks letters up by their exact title, for example 感谢门卫田师傅,
 * so a title used there has to change in both places.
 */
const DRAFTS: Draft[] = [
  {
    by: 'parent',
    age: 7,
    type: 1,
    title: '放学时东门增加一名值守老师',
    content: `<p>放学时东门车多，低年级的孩子过马路不安全。</p><p>建议增加一名值守老师。</p>${media('campus')}`,
  },
  {
    by: 'parent',
    age: 15,
    type: 2,
    anonymous: 1,
    title: '感谢门卫田师傅',
    content: '<p>孩子把书包落在操场，田师傅打着手电帮忙找了回来。</p>',
  },
  {
    by: 'teacher',
    age: 28,
    type: 1,
    anonymous: 1,
    title: '午休时开放阅览区',
    content: '<p>不少学生想在午休时看书，希望图书馆中午也开放。</p>',
  },
  {
    by: 'gate',
    age: 31,
    type: 1,
    title: '门岗添一台测温仪',
    content: '<p>早高峰只有一台测温仪，学生在校门口排队。</p>',
  },
  {
    by: 'leader',
    age: 46,
    type: 1,
    title: '教研组会议改到周三',
    content: '<p>周二与社团活动冲突，数学组的老师常常缺席。</p>',
  },
  {
    by: 'parent',
    age: 52,
    type: 4,
    title: '跑道雨后积水',
    content: `<p>操场南侧的跑道雨后积水，孩子跑步时滑倒过。</p>${media('track')}`,
    receipt: '排水沟已经疏通，本周末修补跑道。谢谢您的提醒。',
  },
  {
    by: 'teacher',
    age: 96,
    type: 3,
    anonymous: 1,
    title: '教师体检能否改期',
    content: '<p>体检当天要带队比赛，能否另约时间？</p>',
    receipt: '可以，两周内凭工作证自行前往即可。',
  },
  {
    by: 'parent',
    age: 200,
    type: 3,
    anonymous: 1,
    title: '科学社团如何报名',
    content: `<p>孩子看了开放日的实验很感兴趣，请问怎样报名？</p>${media('science')}`,
    receipt: '每学期第二周向班主任报名，周三下午活动。',
    satisfaction: 4,
  },
]

export function seedSuggestions(school: School): Suggestion[] {
  const office = named(school, 'office')
  // `by` and `age` are taken out of the draft so that the spread below doesn't copy them into the
  // stored row.
  return DRAFTS.map(({ by, age, ...draft }) => {
    const create_time = hoursAgo(school.clock.now(), age)
    // Later spreads win, so the draft comes last: its `anonymous: 1` replaces the 0, and its
    // receipt stands over whatever UNANSWERED sets. A reply is dated 20 hours after the letter, so
    // an answered draft must be older than that: the one aged 52 hours was answered 32 hours ago.
    return {
      id: nextId(school),
      school_id: office.school_id,
      memcode: named(school, by).uniquecode,
      anonymous: 0,
      create_time,
      ...UNANSWERED,
      ...(draft.receipt && { receipter: office.uniquecode, receipt_time: create_time + 20 * HOUR }),
      ...draft,
    }
  })
}
