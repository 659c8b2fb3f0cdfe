/*
 * Prepares what a list of payments needs: the fields of its query, and for each row its label,
 * title suffix, menu and class names. A teacher's row holds just a collection, a family's row a
 * bill and the first of its collections, and `menuOf` and `classLine` go by whether there is a
 * bill. The tab index, 0 for pending and otherwise history, has to be the same for the query and
 * the rows.
 */
import { ownChildren } from '@/app/membership'
import { split } from '@/lib/text'
import { state, type Loose } from '@/store'
import { classNames } from './people'
import {
  isDeclined,
  isOpen,
  isOverdue,
  isPaid,
  isPledged,
  isRefunded,
  isUnpaid,
  listOf,
  STATUS,
  toBill,
  toCollection,
  type Bill,
  type Collection,
  type Listed,
} from './record'

export const TABS = ['待缴费', '缴费记录'].map((name, value) => ({ value, name }))
export const TYPE_FILTERS = ['全部', '人均', '按人', '项目', '自由'].map((text, value) => ({ value, text }))

export type ListedBill = Bill & { order_name?: string; collection?: Listed<Collection> }

/** A row in the list. For teachers it is a collection, for families a bill with its collection. */
export type PayRow = { id: Loose; collection?: Collection; bill?: ListedBill }

export const collectionRow = (collection: Collection): PayRow => ({
  id: collection.collection_id,
  collection: toCollection(collection),
})
export const billRow = (bill: ListedBill): PayRow => ({
  id: bill.id,
  bill: toBill(bill),
  collection: listOf(bill.collection).map(toCollection)[0],
})

interface Filters {
  role: string
  navIndex: number
  serachType: Loose
  searchValue: string
  classid: Loose
}

/**
 * The codes are joined as they come, so `ownChildren` has to give each child once. Without
 * children the user's own code becomes `memcode` and no `parcode` is sent.
 */
function familyCodes(own?: string) {
  const children = ownChildren()
  return children.length
    ? { memcode: children.map(({ uniquecode }) => uniquecode).join(), parcode: own }
    : { memcode: own }
}

export function listFields({ role, navIndex, serachType, searchValue, classid }: Filters) {
  const own = state.vuex_user.userInfo?.uniquecode
  // A type filter of 0 stands for all types and is left out of the query.
  const common = {
    school_id: state.vuex_user.school?.id,
    status: navIndex ? '2,3,4' : 1,
    ...(Number(serachType) > 0 && { type: serachType }),
  }
  if (role === 'teach')
    return {
      ...common,
      memcode: own,
      ...(searchValue && { collection_name: searchValue }),
      ...(classid && { classids: classid }),
    }
  return {
    ...common,
    ...familyCodes(own),
    order_status: navIndex ? '1004,1006,2003' : 1001,
    ...(searchValue && { order_name: searchValue }),
    ...(classid && { classid }),
  }
}

const GREY = { color: '#A6A6A6', background: '#E5E5E5' }
const BLUE = { color: '#5784F7', background: '#DCE5FC' }

/**
 * The first match wins, so the order matters. A refund is tested before a payment, and a payment
 * before `isOpen`, so that a paid bill keeps its label after the collection has stopped.
 */
export function billLabel(bill: Bill, collection?: Collection) {
  if (isDeclined(bill)) return { text: '不参与', style: GREY }
  if (isUnpaid(bill) && isOverdue(collection)) return { text: '已截止', style: GREY }
  if (isRefunded(bill)) return { text: '已退款', style: { color: '#FF5733', background: '#FFD4CA' } }
  if (isPaid(bill)) return { text: '已支付', style: BLUE }
  if (!isOpen(collection)) return { text: '已截止', style: GREY }
  if (isPledged(bill)) return { text: '线下支付', style: BLUE }
  return { text: '去支付', style: { color: '#fff', background: '#5784f7' } }
}

export function titleSuffix(collection: Collection, navIndex: number): string {
  if (navIndex === 0) return isOverdue(collection) ? '已截止' : ''
  return { [STATUS.stopped]: '已终止', [STATUS.completed]: '已完成' }[collection.status ?? 0] ?? ''
}

export type Action = '修改' | '删除' | '终止' | '完成' | '恢复'

/**
 * Families may delete only an unpaid bill that they declined or that can't be paid any more. In
 * the history, teachers can only resume a stopped collection.
 */
export function menuOf({ bill, collection }: PayRow, navIndex: number): Action[] {
  if (bill)
    return isUnpaid(bill) && (isDeclined(bill) || !isOpen(collection) || isOverdue(collection))
      ? ['删除']
      : []
  if (navIndex === 0) return ['修改', '删除', '终止', '完成']
  return Number(collection?.status) === STATUS.stopped ? ['恢复'] : []
}

/**
 * The names stored with the record are used only if `classNames` finds none.
 */
export function classLine({ bill, collection }: Omit<PayRow, 'id'>): string {
  const known = classNames(bill ? bill.classid : collection?.classids)
  return (known.length ? known : split((bill ?? collection)?.classnames)).join('、')
}
