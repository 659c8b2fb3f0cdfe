// Reads and checks the data of the leave forms.
import { isStaff, records, refuse, text } from '../core/index.ts'
import type { Fields, Member, School } from '../core/index.ts'
import { entryOf, guardiansOfLeave, membersOf } from './leaves.ts'
import type { Entry, Leave } from './leaves.ts'

const NUMBERS = String.raw`\d{1,3}(\.\d{1,2}){0,2}`
const LENGTH = new RegExp(`^${NUMBERS}[dh]$`)
const UNCOUNTED = new RegExp(`^(${NUMBERS})?$`)
const DEGREES = String.raw`(3\d|4[0-5])(\.\d)?`
const TEMPERATURE_LOG = new RegExp(String.raw`^(${DEGREES})?(,\d+\|${DEGREES})*$`)

export function uncountedOf(value: unknown): string {
  if (!UNCOUNTED.test(text(value))) refuse('不计时长格式不对,请核对规则')
  return /[1-9]/.test(text(value)) ? text(value) : ''
}

export function temperatureOf(value: unknown): string {
  return TEMPERATURE_LOG.test(text(value)) ? text(value) : refuse('体温在30-45之间,可保留一位小数')
}

/** The fields that applications and extensions have in common. For extensions, their names end in "2". */
export function stageFields(params: Fields, suffix: '' | '2') {
  const field = (name: string) => text(params[name + suffix])
  const kind = suffix ? '续假' : '请假'
  if (!/[1-9]/.test(field('duration'))) refuse(`未设置${kind}时长`)
  if (!LENGTH.test(field('duration'))) refuse(`${kind}时长格式不对,请核对规则`)
  return {
    duration: field('duration'),
    durationno: uncountedOf(field('durationno')),
    reason: field('reason'),
    num: field('num'),
    teach: field('teach'),
  }
}

/** Adds the head's name to a department's, which families' forms can't do, as their contact book doesn't contain it. */
function fullName({ departments }: School, name: string, member: Member): string {
  const lacksPerson = !name || departments.some(({ username }) => username.endsWith(name))
  return lacksPerson ? name + member.name : name
}

/**
 * The approvers or readers, without duplicates. Stored answers are kept, and so are the people who have answered. Forms
 * send the stored entries back, which may include somebody who has since left or lost the child.
 */
function entriesOf(
  school: School,
  sent: unknown,
  stored: Entry[],
  mayStand: (member: Member) => boolean,
): Entry[] {
  const entries: Entry[] = []
  for (const { id, name } of records(sent)) {
    const [member] = membersOf(school, [{ id: text(id) }])
    const known = member ? entryOf(stored, member) : stored.find((entry) => entry.id === text(id))
    if (known) {
      if (!entries.includes(known)) entries.push(known)
      continue
    }
    if (!member || !mayStand(member)) refuse('审批人或抄送人不存在')
    if (entryOf(entries, member)) continue
    // At the gate, guardians are recognised by their member code.
    const listedAs = isStaff(member) ? text(id) : member.uniquecode
    entries.push({ id: listedAs, name: fullName(school, text(name), member), result: 0 })
  }
  return [...stored.filter((entry) => entry.result && !entries.includes(entry)), ...entries]
}

type Person = Pick<Leave, 'memcode' | 'unit_id'>

const isColleague = (member: Member, { unit_id }: Person) => isStaff(member) && member.school_id === unit_id

/** The approvers. Members can be among those for their own leave, as the head of a department, but not the only one. */
export function approversOf(school: School, leave: Person, sent: unknown, stored: Entry[] = []): Entry[] {
  const entries = entriesOf(school, sent, stored, (member) => isColleague(member, leave))
  if (!entries.length) refuse('未选择主送人')
  const isOthers = ({ uniquecode }: Member) => uniquecode !== leave.memcode
  return membersOf(school, entries).some(isOthers) ? entries : refuse('本人的申请还需他人审批')
}

export function readersOf(school: School, leave: Person, sent: unknown, stored: Entry[] = []): Entry[] {
  const guardians = guardiansOfLeave(school, leave)
  return entriesOf(school, sent, stored, (member) => isColleague(member, leave) || guardians.includes(member))
}
