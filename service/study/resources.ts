// Courses and library titles, and the likes and ratings that both have.
import { Done, refuse, whole } from '../core/index.ts'
import type { Call, Member } from '../core/index.ts'

export interface Entry {
  id: number
  describtion: string
  /** for a course: the group that it belongs to, from 1 to 5 */
  reskey?: number
  doc?: string
  /** pictures as JSON: an object of {url} */
  image?: string
  /** links as JSON: addresses by title */
  web?: string
  /** files as "url,name", joined by "|" */
  audio?: string
  video?: string
  file?: string
  tutorial?: string
  /** 1 for a flipped-classroom video, whose views are counted in `looks` */
  fliped?: number
  looks?: number
}

interface Resource {
  id: number
  subject_id: number
  module_name: string
  create_time: number
  list: Entry[]
  play: number
  /** the codes of members who liked it */
  praisers: string[]
  /** ratings in stars, by member code */
  ratings: Record<string, number>
}

/** A teacher's version of a lesson. All versions have the same `title`. */
export interface Course extends Resource {
  title: string
  plan_name: string
  school_id: number
  mem_name: string
  grade_id: number
  version_id: number
  year: string
  semester: number
  /** 1 for the own school only, 2 if other schools can see it, too */
  share: number
  /** 1 if it is recommended to everybody */
  good: number
  /** when members marked it as a favourite, by member code */
  collectors: Record<string, number>
}

/** A lesson in the library shared by all schools. */
export interface Title extends Resource {
  title_name: string
  module_id: number
  /** 1 for mixed content; if 0, `topic_id` 7 is a reading and 17 a picture book */
  topic_type: number
  topic_id: number
  school_name: string
}

export const imageOf = (...urls: string[]) => JSON.stringify({ ...urls.map((url) => ({ url })) })

/** Likes and ratings of earlier readers, who have no account here. */
export function pastReactions(stars: number[]) {
  const ratings = Object.fromEntries(stars.map((level, index) => [`reader${index}`, level]))
  return { play: stars.length * 9 + 4, ratings, praisers: Object.keys(ratings) }
}

function levelOf({ ratings }: Resource): number {
  const stars = Object.values(ratings)
  return stars.length && stars.reduce((sum, level) => sum + level) / stars.length
}

export function reactionsOf(resource: Resource, member?: Member) {
  return {
    level: levelOf(resource),
    play: resource.play,
    praise: resource.praisers.length,
    praiseable: Number(resource.praisers.includes(member?.uniquecode ?? '')),
  }
}

/** Adds the member to the list, or removes them. Returns whether they are in it afterwards. */
function toggle(codes: string[], { uniquecode }: Member): boolean {
  const index = codes.indexOf(uniquecode)
  if (index < 0) codes.push(uniquecode)
  else codes.splice(index, 1)
  return index < 0
}

export const addPlay = (resource: Resource) => new Done('观看成功', ++resource.play)

export function addPraise({ praisers }: Resource, { member }: Call) {
  const msg = toggle(praisers, member) ? '点赞成功' : '已取消点赞'
  return new Done(msg, praisers.length)
}

export function addLevel(resource: Resource, { params, member }: Call) {
  const level = whole(params.level)
  if (level < 1 || level > 5) refuse('评分有误')
  resource.ratings[member.uniquecode] = level
  return new Done('评分成功', levelOf(resource))
}
