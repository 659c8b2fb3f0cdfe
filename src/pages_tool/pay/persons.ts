import { toText } from '@/lib/utils'
import type { Loose } from '@/store'
import { hasAmount } from './money'
import { studentsOf } from './people'
import { isDeclined, isUnpaid, TYPE } from './record'

/** A student who may be billed. */
export type Person = {
  uniquecode: string
  username: string
  /** 1 boy, 2 girl. */
  gender?: Loose
  checked: boolean
  /** Yuan; for a collection with an amount per person. */
  money: string
  /** Both only once the collection has been raised. */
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

/** Who has declined stays in the collection, and owes nothing. */
export const owing = (persons: Person[]): Person[] => persons.filter((person) => !isDeclined(person))

/** The class's persons, with an earlier choice put back. */
export function restore(persons: Person[], earlier: Person[], type: Loose): Person[] {
  const chosen = chosenOf(earlier, type)
  return persons.map((person) => chosen.find(({ uniquecode }) => uniquecode === person.uniquecode) ?? person)
}

/** Puts back what was typed and not handed back. Who has paid since keeps the bill's amount. */
export const retype = (persons: Person[], typed: Person[]): Person[] =>
  persons.map((person) => {
    const { checked, money } = typed.find(({ uniquecode }) => uniquecode === person.uniquecode) ?? person
    return isSettled(person) ? person : { ...person, checked, money }
  })
