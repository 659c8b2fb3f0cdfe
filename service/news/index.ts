/*
 * Ties the news subject together: its seed, its operations and, for three of its tables, the rule
 * that decides who is a reader.
 */
import { everybody, ownSchool } from '../core/index.ts'
import type { Subject } from '../core/index.ts'
import { boards } from './boards.ts'
import { electronicBureauNotice } from './bureau-notices.ts'
import { seedNews } from './seed.ts'
import type { NewsTables } from './tables.ts'

export const news: Subject<NewsTables> = {
  seed: seedNews,
  operations: [...boards, electronicBureauNotice],
  readers: { announcements: ({ open }) => open === true, posts: everybody, bureauNotices: ownSchool },
}
