/** A notice, a routine check, a post of the campus circle or a safety record. */
export interface Article {
  id: number
  school_id: number
  title: string
  /** HTML */
  content: string
  /** "url,name" items joined by "|" */
  attach: string
  create_time: number
  departname: string
  /** 0 the school's own, 1 of the city's bureau, 2 of the district's */
  level: number
  mem_id: number
  mem_code: string
  /** Ids of `school.datatypes`, 0 for none: its type, and the authority that it comes from. */
  type_id: number
  upfrom: number
  /** Everybody may read it, people who aren't signed in too. */
  open: boolean
}

export interface BureauNotice extends Article {
  depart: number
  /** 0 the bureau itself, 1 also the leaders of the units below, 2 all their staff */
  scope: number
}

export interface NewsTables {
  announcements: Article[]
  checks: Article[]
  posts: Article[]
  safety: Article[]
  bureauNotices: BureauNotice[]
}

export const MENUS = { notice: 843, check: 839, circle: 862, safety: 855 }

/** What a `typegroup` of the notices' menu holds. */
export const GROUPS = { types: 0, calendar: 1, sources: 2 }
