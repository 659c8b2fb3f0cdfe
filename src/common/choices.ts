/**
 * Options for selects and filters, from the signed-in member's dictionaries and contact book.
 *
 *   computed: { schoolYears, ownGrades, ownSubjects, classChoices },
 *
 * Filters usually offer all grades and subjects (`gradeChoices`, `subjectChoices`), editors the member's own.
 */
import { unique } from '@/lib/rows'
import { split } from '@/lib/text'
import { getDate } from '@/lib/time'
import { toText, type Row } from '@/lib/utils'
import { state, type Loose } from '@/store'
import { rowsIn } from './stored'

export type Choice = { value: number; text: string }

/** A grade or subject, with the school stage that it belongs to. */
export type StageChoice = Choice & { stage: string }

/** The text of the choice with this value, as a number or a string; '' if there is none. */
export function textOf(choices: readonly { value: Loose; text: string }[], value: unknown): string {
  return choices.find((choice) => toText(choice.value) === toText(value))?.text ?? ''
}

/** The texts of several values, which may be joined by commas. */
export const namesOf = (choices: readonly { value: Loose; text: string }[], values: unknown): string =>
  split(toText(values))
    .map((value) => textOf(choices, value))
    .filter(Boolean)
    .join('、')

/** As `Date` counts months, from 0. */
const AUGUST = 7

/** This school year and the last two, such as "2026-2027". `value` is the position. */
export function schoolYears(): Choice[] {
  const today = getDate()
  const start = today.getFullYear() - (today.getMonth() < AUGUST ? 1 : 0)
  return [0, 1, 2].map((value) => ({ value, text: `${start - value}-${start - value + 1}` }))
}

/** School years for a list's filter, with an entry for all of them. */
export const yearFilter = (years: string[]) => [
  { value: '', text: '全部学年' },
  ...years.map((text) => ({ value: text, text })),
]

/** Each value once, in ascending order. */
function choicesOf(rows: Row[]): StageChoice[] {
  const choices = rows.map(({ value, text, stage }) => ({
    value: Number(value),
    text: toText(text),
    stage: toText(stage),
  }))
  return unique(choices, 'value').sort((a, b) => a.value - b.value)
}

/** The choices with these ids, a comma list; all of them if it is empty. */
function limitedTo(ids: unknown, choices: StageChoice[]): StageChoice[] {
  const wanted = split(ids).map(Number)
  return wanted.length ? choices.filter(({ value }) => wanted.includes(value)) : choices
}

export const gradeChoices = (): StageChoice[] => choicesOf(rowsIn(state.vuex_user.grade))

export const subjectChoices = (): StageChoice[] => choicesOf(rowsIn(state.vuex_user.subject))

/** The subjects of these stages, a comma list such as the school's `stage`; all when it is empty. */
export function subjectsOfStages(stages: unknown): StageChoice[] {
  const wanted = split(stages)
  const rows = rowsIn(state.vuex_user.subject)
  return choicesOf(wanted.length ? rows.filter(({ stage }) => wanted.includes(toText(stage))) : rows)
}

/** The grades that the member teaches; all for a member without any. */
export const ownGrades = (): StageChoice[] => limitedTo(state.vuex_user.userInfo?.grade_ids, gradeChoices())

/** The subjects that the member teaches; all for a member without any. */
export const ownSubjects = (): StageChoice[] =>
  limitedTo(state.vuex_user.userInfo?.subject_ids, subjectChoices())

/** The classes that the member belongs to, in the contact book's order. */
export function classChoices(): (Choice & { grade_id: number })[] {
  return rowsIn(state.vuex_contact.classes).map(({ id, username, grade_id }) => ({
    value: Number(id),
    text: toText(username),
    grade_id: Number(grade_id) || 0,
  }))
}
