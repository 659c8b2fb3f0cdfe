/*
 * Stores problem reports sent by the app or its users. The list starts empty and belongs to the
 * school's state.
 */
import { Done, nextId, record, refuse, text, whole } from '../core/index.ts'
import type { Family, Fields, Subject } from '../core/index.ts'

export interface Bug {
  id: number
  sender: string
  note: string
  /** 1: the app reported it by itself */
  sysable: number
  os: string
  os_version: string
  softname: string
  softtype: string
  soft_version: string
  systeminfo: Fields
  create_time: number
}

const softBug: Family = {
  'POST /Soft.Bug/add': ({ params, member, school }) => {
    // The sender is taken from the signed-in member. A note of spaces alone is refused before
    // anything is stored.
    const bug = {
      id: nextId(school),
      sender: member.uniquecode,
      note: text(params.note).trim() || refuse('问题描述不能为空'),
      sysable: whole(params.sysable),
      os: text(params.os),
      os_version: text(params.os_version),
      softname: text(params.softname),
      softtype: text(params.softtype),
      soft_version: text(params.soft_version),
      systeminfo: record(params.systeminfo),
      create_time: school.clock.now(),
    }
    // Puts the newest report first.
    school.feedback.bugs.unshift(bug)
    return new Done('提交成功', bug.id)
  },
}

export const feedback: Subject<{ bugs: Bug[] }> = { seed: () => ({ bugs: [] }), operations: [softBug] }
