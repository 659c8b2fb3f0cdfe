import { toText } from '@/lib/utils'
import type { Loose } from '@/store'
import { hasAmount, toFen } from './money'
import { studentsOf } from './people'
import { isDeclined, isUnpaid, TYPE } from './record'

/** A student who may have to pay. */
export type Person = {
  uniquecode: string
  username: string
  /** 1 for boys, 2 for girls. */
  gender?: Loose
  checked: boolean
  /** In yuan, if the collection has different amounts. */
  money: string
  /** These two are only set once the collection exists. */
  order_status?: number
  joinable?: number
}

export const personsOf = (classid: Loose, checked: boolean): Person[] =>
  studentsOf(classid).map(({ uniquecode, username, gender }) => ({
    uniquecode: toText(uniquecode),
    username: toText(username),
    gender,
    checked,
    money: '',
  }))

export const isSettled = (person: Person) => Boolean(person.order_status) && !isUnpaid(person)

export const chosenOf = (persons: Person[], type?: Loose): Person[] =>
  persons.filter(({ money, checked }) => (Number(type) === TYPE.perPerson ? hasAmount(money) : checked))

/** The people who have to pay. Those who have declined stay in the collection, but don't. */
export const owing = (persons: Person[]): Person[] => persons.filter((person) => !isDeclined(person))

const find = (persons: Person[], { uniquecode }: Person) =>
  persons.find((person) => person.uniquecode === uniquecode)

/** Those who were billed and have left the class since, so that they are missing in the contact book. */
export const formerIn = (billed: Person[], students: Person[]): Person[] =>
  billed.filter((person) => !find(students, person))

/** The students of a class and former ones who were billed, with an earlier selection restored. */
export function restore(students: Person[], earlier: Person[]): Person[] {
  if (!earlier.length) return students
  const selected = students.map((student) => find(earlier, student) ?? { ...student, checked: false })
  return [...selected, ...formerIn(earlier, students)]
}

/** Restores unsaved amounts. People who have paid meanwhile keep the amount on their bill. */
export const retype = (persons: Person[], typed: Person[]): Person[] =>
  persons.map((person) => {
    const { checked, money } = typed.find(({ uniquecode }) => uniquecode === person.uniquecode) ?? person
    return isSettled(person) ? person : { ...person, checked, money }
  })

/** What a person has to pay, in fen: nothing unless selected. For collections without different amounts, any is 1. */
function amountOf(persons: Person[], code: string, type: Loose): number {
  const person = chosenOf(persons, type).find(({ uniquecode }) => uniquecode === code)
  if (!person) return 0
  return Number(type) === TYPE.perPerson ? toFen(person.money) : 1
}

/**
 * Merges two people's changes of who has to pay, and how much. `isOwnFirst` tells which amount to keep where both have
 * changed it.
 */
export function personsTogether(
  type: Loose,
  newest: Person[],
  opened: Person[],
  edited: Person[],
  isOwnFirst: boolean,
): Person[] {
  const codes = new Set([...newest, ...edited].map(({ uniquecode }) => uniquecode))
  return [...codes].flatMap((code) => {
    const [now, before, own] = [newest, opened, edited].map((persons) => amountOf(persons, code, type))
    const isOwn = own !== before && (isOwnFirst || now === before)
    return (isOwn ? edited : newest).filter(({ uniquecode }) => uniquecode === code)
  })
}
