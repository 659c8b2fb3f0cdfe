import { getAttachData, getAttachList } from '@/common/attachments'
import { sameId } from '@/common/list'
import { minuteText } from '@/common/times'
import type { AttachItem } from '@/kit/attach/item'
import { split } from '@/lib/text'
import { getDateTime } from '@/lib/time'
import { parse, toText } from '@/lib/utils'
import type { ContactGroup, Loose } from '@/store'
import { hasAmount, sumYuan, toFen, toYuan } from './money'
import { studentName } from './people'
import { chosenOf, isSettled, owing, personsTogether, type Person } from './persons'
import { goodsOf, TYPE, type Bill, type Collection } from './record'

export const TYPES = ['人均收款', '按人收款', '项目收款', '自由收款'].map((text, at) => ({
  value: at + 1,
  text,
}))

/** An item as it was typed. Names may be the same until the form is checked. */
export type ItemRow = { key?: string; value?: string }

/** The empty form. Amounts are in yuan, as they are typed. */
export const emptyForm = () => ({
  scope: 1,
  type: TYPE.perHead as Loose,
  collection_name: '',
  content: '',
  attach: [] as AttachItem[],
  goods: [] as ItemRow[],
  goodmin: 1 as Loose,
  pay_amount: '',
  total: 0 as Loose,
  endtime: '',
  joinable: 1 as Loose,
  remarkable: 1 as Loose,
})

export type PayForm = ReturnType<typeof emptyForm> & { collection_id?: Loose }

export interface ClassEntry {
  id: Loose
  username: string
  grade_id: string
  school_id: string
  stunum: number
  checked: boolean
  /** Whether somebody has paid, so that the class can't be removed. */
  disable: boolean
  stuList: Person[]
}

export const classEntry = ({
  id = '',
  username = '',
  grade_id,
  school_id,
  stunum,
}: ContactGroup): ClassEntry => ({
  id,
  username,
  grade_id: toText(grade_id),
  school_id: toText(school_id),
  stunum: Number(stunum),
  checked: false,
  disable: false,
  stuList: [],
})

/** How many students of a class have to pay. If none were selected, it is the whole class, unless the amounts differ. */
const countIn = ({ stuList, stunum }: ClassEntry, type: Loose): number =>
  chosenOf(stuList, type).length || (Number(type) === TYPE.perPerson ? 0 : stunum)

export function classInfo(entry: ClassEntry, type: Loose): string {
  if (!entry.checked) return '选择部分学生'
  const count = countIn(entry, type)
  if (!count) return '未设置金额'
  return count === entry.stunum ? '已全选' : `已选${count}人`
}

export const totalOf = (classes: ClassEntry[]): string =>
  sumYuan(
    classes
      .filter(({ checked }) => checked)
      .flatMap(({ stuList }) => owing(stuList))
      .map(({ money }) => money),
  )

/** Says who has to pay and how much, if that is known. People who have paid keep their amount. */
export function billedText({ type, pay_amount }: PayForm, classes: ClassEntry[]): string {
  const billed = classes.filter(({ checked }) => checked)
  const chosen = billed.flatMap(({ stuList }) => chosenOf(stuList, type))
  const payers = owing(chosen)
  const all = billed.reduce((sum, entry) => sum + countIn(entry, type), 0)
  const count = all - (chosen.length - payers.length)
  if (Number(type) === TYPE.perPerson) return `已选${count}人,共${totalOf(classes)}元`
  if (Number(type) !== TYPE.perHead) return `已选${count}人`
  const settled = payers.filter(isSettled).map(({ money }) => money)
  const open = toYuan((count - settled.length) * toFen(pay_amount))
  return `已选${count}人,共${sumYuan([...settled, open])}元`
}

export const formOf = (record: Collection): PayForm => ({
  ...emptyForm(),
  ...record,
  content: toText(record.content),
  attach: getAttachList(record.attach),
  pay_amount: toYuan(record.pay_amount),
  endtime: minuteText(record.endtime),
  goods: goodsOf(record.goods).map(([key, price]) => ({ key, value: toYuan(price) })),
})

const personOf = ({ memcode = '', stuname, gender, order_status, joinable, pay_amount }: Bill): Person => ({
  uniquecode: memcode,
  username: studentName({ memcode, stuname }),
  gender,
  order_status,
  joinable,
  checked: true,
  money: pay_amount ? toYuan(pay_amount) : '',
})

/** A class with the people who have to pay for an existing collection. */
export function billedClass(entry: ClassEntry, { classids, mems = [] }: Collection): ClassEntry {
  const checked = split(classids).includes(String(entry.id))
  const stuList = mems.filter(({ classid }) => checked && sameId(classid, entry.id)).map(personOf)
  return { ...entry, checked, stuList, disable: stuList.some(isSettled) }
}

/** The people who were selected in a class, with their current bills. Those who have paid meanwhile stay selected. */
export function chosenBefore(entry: ClassEntry, earlier = entry): ClassEntry {
  const billOf = ({ uniquecode }: Person) => entry.stuList.find((person) => person.uniquecode === uniquecode)
  const others = earlier.stuList.flatMap((person) => {
    const bill = billOf(person)
    return bill && isSettled(bill) ? [] : { ...person, order_status: undefined, joinable: bill?.joinable }
  })
  return {
    ...entry,
    checked: earlier.checked || entry.disable,
    stuList: [...entry.stuList.filter(isSettled), ...others],
  }
}

const billedPersons = ({ checked, stuList }: ClassEntry): Person[] => (checked ? stuList : [])

/** Merges two people's changes of who has to pay in their classes, like `personsTogether`. */
export const classesTogether = (
  type: Loose,
  newest: ClassEntry[],
  opened: ClassEntry[],
  edited: ClassEntry[],
  isOwnFirst: boolean,
): ClassEntry[] =>
  newest.map((now) => {
    const [before = now, own = now] = [opened, edited].map((classes) =>
      classes.find(({ id }) => sameId(id, now.id)),
    )
    const [theirs, former, mine] = [now, before, own].map(billedPersons)
    const stuList = personsTogether(type, theirs, former, mine, isOwnFirst)
    // A class that was just selected may have no students in the contact book yet.
    const isKnown = theirs.length + mine.length > 0
    const checked = isKnown ? chosenOf(stuList, type).length > 0 : own.checked
    return chosenBefore(now, { ...own, checked, stuList })
  })

/** The people with another amount than in the other version. */
export function amountsText(classes: ClassEntry[], others: ClassEntry[]): string {
  const [own, theirs] = [classes, others].map((each) => each.flatMap(billedPersons))
  const amountIn = (persons: Person[], { uniquecode }: Person) =>
    toYuan(toFen(persons.find((person) => person.uniquecode === uniquecode)?.money))
  return [...new Map([...own, ...theirs].map((person) => [person.uniquecode, person])).values()]
    .filter((person) => amountIn(own, person) !== amountIn(theirs, person))
    .map((person) => `${person.username}￥${amountIn(own, person)}`)
    .join('、')
}

/** Why the form can't be sent; undefined if it can. */
export function faultOf(form: PayForm, classes: ClassEntry[]): string | undefined {
  const type = Number(form.type)
  if (!type) return '请选择类型!'
  if (!form.collection_name) return '请输入标题!'
  if (type === TYPE.items) {
    if (form.goods.every(({ value }) => Number(value ?? 0) === 0)) return '请设置项目!'
    const names = form.goods.map(({ key }) => toText(key).trim())
    const repeated = names.find((name, at) => name && names.indexOf(name) < at)
    if (repeated) return `有两个“${repeated}”，请改名或删除一个!`
  }
  const billed = classes.filter(({ checked }) => checked)
  if (!billed.length) return '请选择班级!'
  const unpriced = type === TYPE.perPerson && billed.find((entry) => !countIn(entry, type))
  if (unpriced) return `请设置${unpriced.username}的金额!`
  if (type === TYPE.perHead && !hasAmount(form.pay_amount)) return '请设置金额!'
  return undefined
}

function memsEntry({ id, grade_id, school_id, stuList }: ClassEntry, type: number) {
  const memcodes = chosenOf(stuList, type).map(({ uniquecode, money }) =>
    type === TYPE.perPerson ? `${uniquecode}|${toFen(money)}` : uniquecode,
  )
  return { classid: id, gradeid: grade_id, schoolid: school_id, ...(memcodes.length && { memcodes }) }
}

/**
 * The price to send. A missing one is sent as an invalid number, so that the service refuses it rather than making the
 * item free.
 */
const priceOf = (typed: unknown): number => (toText(typed).trim() ? toFen(toText(typed)) : NaN)

/** A deadline that wasn't changed is sent as the service stores it. */
const deadlineOf = ({ endtime }: PayForm, stored?: Collection): Loose | undefined =>
  stored && endtime === minuteText(stored.endtime) ? stored.endtime : endtime && getDateTime(endtime)

/** The record to send. It is a copy, so that the form still contains yuan if it is refused. */
export function toRequest(form: PayForm, classes: ClassEntry[], stored?: Collection) {
  const type = Number(form.type)
  const billed = classes.filter(({ checked }) => checked)
  const isBlank = ({ key, value }: ItemRow) => !toText(key).trim() && !toText(value).trim()
  const items = type === TYPE.items ? form.goods.filter((row) => !isBlank(row)) : []
  return {
    ...form,
    type,
    attach: getAttachData(form.attach),
    pay_amount: toFen(form.pay_amount),
    endtime: deadlineOf(form, stored),
    goods: Object.fromEntries(items.map(({ key, value }) => [toText(key), priceOf(value)])),
    classids: billed.map(({ id }) => id).join(),
    gradeids: billed.map(({ grade_id }) => grade_id).join(),
    mems: JSON.stringify(billed.map((entry) => memsEntry(entry, type))),
  }
}

type Request = ReturnType<typeof toRequest>

const comparable = (request: Request): string =>
  JSON.stringify([
    request.collection_name.trim(),
    request.content,
    request.attach,
    request.type,
    request.pay_amount,
    Object.entries(request.goods).sort(),
    [request.goodmin, request.joinable, request.remarkable].map(Number),
    minuteText(request.endtime),
    parse<{ memcodes?: string[] }[]>(request.mems, [])
      .flatMap(({ memcodes = [] }) => memcodes)
      .sort(),
  ])

/** Whether an existing collection is the same as the form. */
export const isRaised = (record: Collection, request: Request, classes: ClassEntry[]): boolean =>
  comparable(
    toRequest(
      formOf(record),
      classes.map((entry) => billedClass(entry, record)),
    ),
  ) === comparable(request)
