// Favourites and follows of the signed-in member, updated in the rows of a list.
import { api } from '@/lib/api'
import { currentMember, isMissing } from '@/lib/http'
import { toast } from '@/lib/uniapi'
import { empty } from '@/lib/utils'
import type { Loose } from '@/store'
import { sameId } from '../list'
import { once } from '../once'
import { hasData, type Follow } from './author'
import { count, findLesson, lessonIdOf, type Lesson } from './record'

export interface Favourite {
  lessonid: Loose
  collectid: Loose
}

declare module '@/runtime/events' {
  interface GlobalEvents {
    'lesson-collect-add': [favourite: Favourite]
    'lesson-collect-delete': [lessonid: Loose]
  }
}

export const isOwn = (lesson: Lesson) => sameId(lesson.memcode, currentMember())

/** Updates a lesson's star and count. A `collectid` of 0 removes the favourite. */
export function markFavourite(list: Lesson[], { lessonid, collectid }: Favourite): void {
  const entry = findLesson(list, lessonid)
  if (!entry) return
  const change = Number(!empty(collectid)) - Number(!empty(entry.collectid))
  entry.collectnum = Math.max(count(entry.collectnum) + change, 0)
  entry.collectid = collectid || 0
}

export function markFollow(list: Lesson[], { lectureid, focusid }: Follow): void {
  for (const entry of list) if (sameId(entry.lectureid, lectureid)) entry.focusid = focusid
}

/** Favourites whose removal got no reply. If the next try is refused, they are already gone. */
const unanswered = new Set<Loose | undefined>()

/** Adds or removes the favourite. Returns its new state, or undefined if nothing changed. */
export async function toggleFavourite(lesson: Lesson): Promise<Favourite | undefined> {
  const memcode = currentMember()
  const lessonid = lessonIdOf(lesson)
  if (!memcode || !lessonid) return undefined
  const isAdding = empty(lesson.collectid)
  if (isAdding && isOwn(lesson)) return void toast('自己不用收藏')
  const reply = await once(`favourite ${lessonid}`, () =>
    isAdding
      ? api.lessonCollectAdd<Loose>({ lesson_id: lessonid, memcode })
      : api.lessonCollectDelete<Loose>({ ids: lesson.collectid, memcode }),
  )
  if (!isAdding && reply?.isLost) unanswered.add(lesson.collectid)
  else if (reply && isMissing(reply) && unanswered.delete(lesson.collectid)) return { lessonid, collectid: 0 }
  toast(reply?.msg)
  return hasData(reply) ? { lessonid, collectid: isAdding ? reply.data : 0 } : undefined
}
