// The viewer's favourites and follows, as the rows of a playing list show them.
import { api } from '@/lib/api'
import { currentMember } from '@/lib/http'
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

/** `collectid` 0 takes the favourite back. The count moves only when the star does. */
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

/** Adds or removes the favourite, and gives its new state; nothing when it stays as it was. */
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
  toast(reply?.msg)
  return hasData(reply) ? { lessonid, collectid: isAdding ? reply.data : 0 } : undefined
}
