/** A notice, a routine check, a post of the campus circle or a safety record. */
export interface Article {
  id: number
  school_id: number
  title: string
  /** HTML */
  content: string
  /** files as "url,name", joined by "|" */
  attach: string
  create_time: number
  departname: string
  /** 0 for the school, 1 for the city's bureau, 2 for the district's */
  level: number
  mem_id: number
  mem_code: string
  /** The ids of its type and of the authority it comes from, in `school.datatypes`; 0 for none. */
  type_id: number
  upfrom: number
  /** Whether everybody can read it, even without signing in. */
  open: boolean
}

export interface BureauNotice extends Article {
  depart: number
  /** who can read it: 0 the bureau itself, 1 also the heads of the units below, 2 all their staff */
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

/** The values of `typegroup` in the notices' menu. */
export const GROUPS = { types: 0, calendar: 1, sources: 2 }
