/*
 * Handles the letters between members and those who answer for the school. Access narrows in
 * steps: visibleLetters picks what the caller may see, visibleLetter finds one of these, and
 * ownLetter also demands that the caller wrote it. A letter goes from unanswered to answered to
 * rated, and each step closes earlier actions. Changes are made to the stored letter and end with
 * announceChange, which tells the other people concerned to reload.
 */
import {
  announce,
  Done,
  found,
  memberOf,
  mine,
  nextId,
  notify,
  ofMySchool,
  pageOfTab,
  passes,
  refuse,
  removeRow,
  settleLinks,
  staffOf,
  text,
  whole,
} from '../core/index.ts'
import type { Call, Family, Fields } from '../core/index.ts'
import { letterView, mayAnswer, UNANSWERED } from './letters.ts'
import type { Suggestion } from './letters.ts'

const MAILBOX = '/pages_work/mailbox/mailbox'
const TYPES = [1, 2, 3, 4]

export const electronicSuggest: Family = {
  'GET /Electronic.Suggest/index': (call) => {
    const { params, member, school } = call
    const letters = visibleLetters(call)
    const page = pageOfTab(
      letters,
      params,
      'receipt',
      (letter, receipt, tab) =>
        passes(receipt, letter.receipt ? 1 : -1) &&
        passes(tab.satisfaction, letter.satisfaction) &&
        letter.title.includes(text(params.title)),
    )
    // Answerers count letters without a reply, others the replies they haven't rated. The badge
    // covers all visible letters, not just the current page or tab.
    const isDue = ({ receipt, satisfaction }: Suggestion) =>
      mayAnswer(member) ? !receipt : receipt && !satisfaction
    return {
      ...page,
      rows: page.rows.map((letter) => letterView(school, letter)),
      badge: letters.filter(isDue).length,
      access: Number(mayAnswer(member)),
    }
  },

  'POST /Electronic.Suggest/add': (call) =>
    whole(call.params.id) ? change(call) : write(call, writing(call.params)),

  'POST /Electronic.Suggest/delete': (call) => {
    const letter = ownLetter(call, call.params.ids)
    if (letter.receipt) refuse('已经回复，不可撤回')
    removeRow(call.school.mailbox.letters, letter)
    settleLinks(call, linkTo(letter))
    announceChange(call, letter, 'delete')
    return new Done('撤回成功', letter.id)
  },

  'POST /Electronic.Suggest/receipt': (call) => {
    const { params, member, school } = call
    // Writers can see their own letters, so visibility alone isn't enough to allow a reply.
    if (!mayAnswer(member)) refuse('没有回复权限')
    const letter = visibleLetter(call, params.id)
    // A reply can be replaced until it is rated, so that a rating keeps belonging to the text it
    // was given for.
    if (letter.satisfaction) refuse('已经评价，不可修改回复')
    const receipt = text(params.receipt).trim() || refuse('请输入回复内容')
    Object.assign(letter, { receipt, receipter: member.uniquecode, receipt_time: school.clock.now() })
    // Settles the link before notify sends the writer a new message with the same link.
    settleLinks(call, linkTo(letter))
    notify(call, writerOf(call, letter), messageOf(letter, `您的来信“${letter.title}”有了回复。`))
    announceChange(call, letter, 'receipt')
    return letter.id
  },

  'POST /Electronic.Suggest/addDegree': (call) => {
    const letter = ownLetter(call, call.params.id)
    const stars = whole(call.params.satisfaction)
    if (!letter.receipt) refuse('尚未回复，不可评价')
    if (letter.satisfaction) refuse('已经评价过了')
    // A missing rating is refused as well, since 0 stands for unrated.
    if (stars < 1 || stars > 5) refuse('请先打分')
    letter.satisfaction = stars
    settleLinks(call, linkTo(letter))
    announceChange(call, letter, 'addDegree')
    return new Done('评价成功', letter.id)
  },
}

/**
 * What the writer decides. The id, the writer's code and the reply fields are set by write, so a
 * request can't supply them.
 */
type Writing = Pick<Suggestion, 'title' | 'content' | 'type' | 'anonymous' | 'about'>

/**
 * Refuses a member without a school while building the letter, before anything is stored or sent.
 * Adding at the front makes letterAbout find the latest letter first.
 */
export function write(call: Call, writing: Writing) {
  const { member, school } = call
  const letter = {
    ...writing,
    ...UNANSWERED,
    id: nextId(school),
    school_id: member.school_id || refuse('还没有加入学校'),
    memcode: member.uniquecode,
    create_time: school.clock.now(),
  }
  school.mailbox.letters.unshift(letter)
  notify(call, answerers(call), messageOf(letter, `有新的来信：${letter.title}`))
  announceChange(call, letter, 'add')
  return new Done('提交成功', letterView(school, letter))
}

/** Changes a letter. The reply has no `data`, by which the app recognises that it isn't a new one. */
function change(call: Call) {
  const letter = ownLetter(call, call.params.id)
  if (letter.receipt) refuse('已经回复，不可修改')
  // `about` isn't among the fields that writing returns, so an edited class-day suggestion keeps
  // its link to the day.
  Object.assign(letter, writing(call.params))
  announceChange(call, letter, 'update')
  return new Done('修改成功')
}

/**
 * Anything but 1 for `anonymous`, even a missing value, makes the letter anonymous, so a name is
 * shown just on an explicit choice.
 */
function writing(params: Fields): Writing {
  return {
    title: text(params.title).trim() || refuse('标题不能为空'),
    content: text(params.content).trim() || refuse('内容不能为空'),
    type: TYPES.find((type) => type === whole(params.type)) ?? refuse('类型不存在'),
    anonymous: Number(whole(params.anonymous) === 1),
  }
}

function visibleLetters({ member, school }: Call): Suggestion[] {
  return ofMySchool(school.mailbox.letters, member).filter(
    ({ memcode }) => mayAnswer(member) || memcode === member.uniquecode,
  )
}

const visibleLetter = (call: Call, id: unknown) => found(visibleLetters(call), id, '已经删除')

/**
 * The owner check is needed for answerers, who can see letters that others wrote.
 */
const ownLetter = (call: Call, id: unknown) =>
  mine(visibleLetter(call, id), 'memcode', call.member, '只能操作自己的来信')

/** The people who answer letters, except the caller, whose own list has the reply. */
const answerers = ({ school, member }: Call) =>
  staffOf(school, member.school_id).filter((other) => other !== member && mayAnswer(other))

/**
 * Empty if the writer is no longer a member or is the caller, so nobody is notified of their own
 * action.
 */
function writerOf({ school, member }: Call, { memcode }: Suggestion) {
  const writer = memberOf(school, memcode)
  return writer && writer !== member ? [writer] : []
}

const linkTo = ({ id }: Suggestion) => ({ url: MAILBOX, query: { msgid: id } })

/** A message about a letter. It has no sender, whose list of sent messages would reveal who wrote which letter. */
const messageOf = (letter: Suggestion, content: string) => ({
  send: '',
  title: '家校信箱',
  content,
  ...linkTo(letter),
})

/**
 * Sends the kind of change without the letter or its writer, so an anonymous writer stays unknown
 * to the receivers.
 */
export function announceChange(call: Call, letter: Suggestion, action: string) {
  announce(call, [...answerers(call), ...writerOf(call, letter)], { type: 'Suggest', action })
}
