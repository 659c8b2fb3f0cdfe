/*
 * Serves the profiles of lesson authors and lets members edit their own, follow others and appeal.
 * Changes go straight into the author records. A member's follows are kept in that member's own
 * author record as a comma-separated list of ids, from which `profile` derives both the follower
 * count and whether the viewer follows the author.
 */
import { Done, found, isStaff, list, mine, pageOf, refuse, text } from '../core/index.ts'
import type { Call, Family, School } from '../core/index.ts'
import {
  alsoForGuests,
  AUTHOR,
  collectnumOf,
  follows,
  ownAuthor,
  startReview,
  tablesOf,
  type Author,
} from './tables.ts'

const PROFILE_FIELDS = ['nick', 'avatar', 'background', 'note', 'label'] as const

const authorOf = (school: School, id: unknown) => found(tablesOf(school).authors, id, '微课作者不存在')
/**
 * Ownership is checked against the signed-in member, so a `memcode` among the parameters has no
 * effect.
 */
const editable = ({ school, params, member }: Call) => mine(authorOf(school, params.id), 'memcode', member)

/**
 * Counts are computed from the tables at each call. `focus` and `appeal` are blanked unless viewer
 * and author are the same object, and `focusid` is the viewer's author id, or 0 without a follow.
 */
function profile(school: School, author: Author, viewer: Author) {
  const { authors, lessons } = school.lessons
  const works = lessons.filter(({ lectureid }) => lectureid === author.id)
  return {
    ...author,
    ...(author !== viewer && { focus: '', appeal: '' }),
    looknum: works.reduce((sum, { looknum }) => sum + looknum, 0),
    collectnum: works.reduce((sum, lesson) => sum + collectnumOf(school, lesson), 0),
    focusnum: authors.filter((other) => follows(other, author.id)).length,
    focusid: follows(viewer, author.id) ? viewer.id : 0,
  }
}

export const courseLecturer: Family = {
  'GET /Course.Lecturer/index': ({ params, school }) => {
    const ids = list(params.ids)
    const rows = tablesOf(school)
      .authors.filter(({ id, nick }) => ids.includes(String(id)) && nick.includes(text(params.nick).trim()))
      .map(({ id, nick, avatar }) => ({ id, nick, avatar }))
    return pageOf(rows, params)
  },

  // `id` is an author's id or the caller's own member code.
  'GET /Course.Lecturer/view': alsoForGuests(({ params, member, school }) => {
    const viewer = ownAuthor(school, member)
    return profile(school, params.id === member.uniquecode ? viewer : authorOf(school, params.id), viewer)
  }),

  'POST /Course.Lecturer/update': (call) => {
    const { params } = call
    const author = editable(call)
    if ('nick' in params && !text(params.nick).trim()) refuse('请输入名称')
    // Only listed fields that were sent are changed, which keeps `status` and `focus` out of reach
    // here.
    for (const field of PROFILE_FIELDS) if (field in params) author[field] = text(params[field]).trim()
    return new Done('保存成功', author.id)
  },

  'POST /Course.Lecturer/focus': ({ params, member, school }) => {
    const viewer = ownAuthor(school, member)
    const author = authorOf(school, params.id)
    if (author === viewer) refuse('自己不用关注')
    if (author.status !== AUTHOR.active) refuse('该作者暂时不能关注')
    // Following twice leaves the list as it is; new ids go to the end.
    if (!follows(viewer, author.id)) viewer.focus = [...list(viewer.focus), author.id].join(',')
    return new Done('关注成功', viewer.focus)
  },

  'POST /Course.Lecturer/cancelFocus': ({ params, member, school }) => {
    const viewer = ownAuthor(school, member)
    // The author isn't looked up, so an id that isn't followed simply changes nothing.
    viewer.focus = list(viewer.focus)
      .filter((id) => id !== text(params.id))
      .join(',')
    return new Done('已取消关注', viewer.focus)
  },

  'POST /Course.Lecturer/appeal': (call) => {
    const author = editable(call)
    if (!isStaff(call.member)) refuse('只有教师可以成为微课作者')
    if (author.status === AUTHOR.active) refuse('已通过审核，无需申诉')
    // The author stays out of the active state until the review started here has ended.
    Object.assign(author, { status: AUTHOR.inReview, appeal: text(call.params.appeal) })
    startReview(call.school, author)
    return new Done('申诉已提交', author.id)
  },
}
