/*
 * Serves the help centre: the manual's path, common questions, and members' complaints and
 * reports. The operations under `anyone` need no member, while messages are listed and withdrawn
 * by their author alone. Complaints and reports share one table and are told apart by `flag`.
 */
import { Done, found, mine, nextId, pageOf, refuse, removeRow, text, whole } from '../core/index.ts'
import type { Family } from '../core/index.ts'
import { MANUAL } from './documents.ts'

export const COMPLAINT = 1
const REPORT = 2

/**
 * Values count from 1 in the order of the names, so 垃圾广告 is 1 and 其他 is 6. Inserting a name in the
 * middle would shift the values after it.
 */
const REPORT_KINDS = ['垃圾广告', '辱骂或欺凌', '不实信息', '侵犯隐私', '侵犯版权', '其他'].map(
  (text, at) => ({
    value: at + 1,
    text,
  }),
)

/** A complaint, or a report about a group or lesson. */
export interface Message {
  id: number
  uniquecode: string
  flag: number
  type: string
  content: string
  category: string
  whereinfo: string
  annex: string
  reply: string
  create_time: number
}

export interface Question {
  id: number
  title: string
  content: string
}

export const customerService: Family = {
  'GET /Base/getHelp': { anyone: () => ({ path: MANUAL }) },

  'GET /Soft.Question/index': {
    anyone: ({ params, school }) => {
      const rows = school.support.questions.filter(({ title }) => title.includes(text(params.title)))
      // The list carries ids and titles only; `view` delivers the content.
      return pageOf(
        rows.map(({ id, title }) => ({ id, title })),
        params,
      )
    },
  },

  'GET /Soft.Question/view': {
    anyone: ({ params, school }) => found(school.support.questions, params.id, '问题不存在'),
  },

  'GET /Soft.Kefu/getType': { anyone: () => REPORT_KINDS },

  'GET /Soft.Kefu/index': ({ params, member, school }) => {
    const rows = school.support.messages.filter(
      ({ uniquecode, flag, content }) =>
        uniquecode === member.uniquecode &&
        flag === whole(params.flag) &&
        content.includes(text(params.content)),
    )
    return pageOf(rows, params)
  },

  'POST /Soft.Kefu/add': ({ params, member, school }) => {
    // Empty content is refused before an id is drawn. A `flag` other than 2 is stored as a
    // complaint, so 5 becomes 1.
    const message: Message = {
      content: text(params.content).trim() || refuse('内容不能为空'),
      id: nextId(school),
      uniquecode: member.uniquecode,
      flag: whole(params.flag) === REPORT ? REPORT : COMPLAINT,
      type: text(params.type),
      category: text(params.category),
      whereinfo: text(params.whereinfo),
      annex: text(params.annex),
      reply: '',
      create_time: school.clock.now(),
    }
    school.support.messages.unshift(message)
    return new Done('提交成功', message)
  },

  'POST /Soft.Kefu/delete': ({ params, member, school }) => {
    const { messages } = school.support
    // `mine` compares the author before anything is removed. Unlike bug reports, messages have no
    // state that blocks withdrawal, so one with a reply can go too.
    removeRow(messages, mine(found(messages, params.ids), 'uniquecode', member))
    return new Done('撤销成功', 1)
  },
}
