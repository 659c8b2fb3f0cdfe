/*
 * Lets a parent like a class's day or send a suggestion about it. Both handlers first call
 * `ownDay`, which refuses anyone but a parent of that class and cuts the date to the start of the
 * day, so that likes and letters about one day share the same key. Likes are stored in the
 * school's classroom data, while suggestions go to the mailbox.
 */
import {
  announce,
  calendar,
  classesOf,
  Done,
  moment,
  refuse,
  startOfDay,
  teachersOf,
  text,
} from '../core/index.ts'
import type { Call, Family } from '../core/index.ts'
import { suggest } from '../mailbox/class-day.ts'
import { dayKey, likesOf } from './parents.ts'

export const courseParentes: Family = {
  'POST /Course.Parentes/addGood': (call) => {
    const { school, member } = call
    const { schoolClass, day } = ownDay(call)
    const likes = likesOf(call, schoolClass, day)
    if (likes.some(({ memcode }) => memcode === member.uniquecode))
      return new Done('已经点过赞了', likes.length)
    school.classroom.likes.push({ classcode: schoolClass.fromid, day, memcode: member.uniquecode })
    announce(call, teachersOf(school, schoolClass.id), { type: 'Parentes', action: 'addGood' })
    // `likes` is a filtered copy made before the push, so the new like must be added to the count.
    return new Done('点赞成功', likes.length + 1)
  },

  'POST /Course.Parentes/addSuggest': (call) => {
    const { schoolClass, day } = ownDay(call)
    const words = text(call.params.suggest).trim() || refuse('请输入您的建议')
    const { month, day: date } = calendar(day)
    const title = `${schoolClass.classname}${month}月${date}日的课堂`
    return suggest(call, dayKey(schoolClass, day), title, words)
  },
}

/** The class and day that a parent's request is about. */
function ownDay({ school, member, params }: Call) {
  const isParent = member.uniquecode.startsWith('par')
  const schoolClass = classesOf(school, member).find(({ fromid }) => fromid === text(params.classcode))
  if (!isParent || !schoolClass) refuse('仅限本班学生的家长')
  return { schoolClass, day: startOfDay(moment(params.date) || refuse('日期不能为空')) }
}
