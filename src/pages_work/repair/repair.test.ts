/*
 * Covers the repair pages' logic without a server: the query for the list, the way pictures move
 * between `content` and `annexList`, the choice of a worker, the status that is sent, and the
 * contact entries. The cases build their reports with `row`, which passes a stored record through
 * `toRow`, and take their steps from `stepOf`, so they depend on the order of the steps there.
 */
import { describe, expect, it } from 'vitest'
import { mergeParagraphs } from './add'
import { handlingRecord, getRepairMem, stepOf, type Staff } from './handling'
import { contactOf } from './phones'
import { mergedRow, toRow, type RepairRecord } from './record'
import { filterFields } from './repair'

/**
 * Must match the output of `writeMedia` character for character, since a test compares the whole
 * `content`.
 */
const PICTURE = '<p><img src="/uploads/lamp.jpg" alt="lamp.jpg" mode="widthFix"></img></p>'
const XU = { id: 2, meminfo: '许文博13800000002', memcode: 'usr2', type: '0,6' }
const HAN = { id: 3, meminfo: '韩志明13800000003', memcode: 'usr3', type: '' }
const [TAKE, FINISH, ADD_NOTES] = [0, 1, 2].map((tab) => stepOf(tab, false)!)
const [ASSIGN, REASSIGN] = [0, 1].map((tab) => stepOf(tab, true)!)

/**
 * By default a report nobody has taken: status 0 and no worker.
 */
const row = (fields: Partial<RepairRecord> = {}) =>
  toRow({ id: 7, type: 0, location: '操场', content: `<p>灯不亮</p>${PICTURE}`, status: 0, ...fields })

describe('the list request', () => {
  const filters = { navIndex: 0, typeIndex: 0, searchValue: '', isRepairView: false }

  it.each([
    ['13800000002', true, 'mobile'],
    ['13800000002', false, 'repaier'],
    ['4', true, 'evaluate'],
    ['7', true, 'location'],
    ['0', true, 'location'],
    ['图书馆', false, 'location'],
  ])('searches %s (repair view: %s) as %s alone', (searchValue, isRepairView, field) => {
    // `toEqual` also fails on an extra field, which proves that the text is searched in one field
    // only. '7' and '0' lie outside the 1 to 5 stars, so they count as places.
    expect(filterFields({ ...filters, searchValue, isRepairView })).toEqual({
      ...filterFields(filters),
      [field]: searchValue,
    })
  })

  it('asks for all types or for the chosen one', () => {
    expect(filterFields(filters)).toMatchObject({ status: '0,1', type: '0,1,2,3,4,5,6' })
    // Position 0 of the type sheet means all types, so position 1 is the type with value 0.
    expect(filterFields({ ...filters, navIndex: 2, typeIndex: 1 })).toMatchObject({ status: '3', type: '0' })
  })
})

describe('pictures', () => {
  it('leave the text in the list and survive any number of saves', () => {
    // Each merge writes the picture into `content` and reads it out again. Two in a row would
    // reveal empty paragraphs piling up.
    const saved = mergedRow(mergedRow(row()), { info: '已换灯泡' })
    expect(saved).toMatchObject({ content: '<p>灯不亮</p>', annexList: [{ url: '/uploads/lamp.jpg' }] })
    expect(handlingRecord(ASSIGN, saved)).toMatchObject({ content: `<p>灯不亮</p>${PICTURE}` })
  })

  it('follow a description with one level of paragraphs', () => {
    expect(mergeParagraphs('<p><p>灯不亮</p></p><p><p>很暗</p></p>')).toBe('<p>灯不亮</p><p>很暗</p>')
  })
})

describe('handling', () => {
  const staff: Staff = { members: [XU, HAN], ownCode: 'usr2' }
  // Status 2 is needed because `FINISH` is refused below it, before any worker is looked up.
  const withHan = { status: 2, repaier: HAN.meminfo }

  it.each([
    ['taking makes the member the worker', TAKE, {}, {}, 2],
    ['taking keeps a named worker', TAKE, { repaier: HAN.meminfo }, {}, 3],
    ['taking without a staff list names nobody', TAKE, {}, { members: [] }, 0],
    ['assigning names nobody', ASSIGN, {}, {}, 0],
    ['the last pick is offered again', REASSIGN, withHan, { picked: XU }, 2],
    ['finishing ignores the last pick', FINISH, withHan, { picked: XU }, 3],
  ])('%s', (_, step, fields, changes, repaierid) => {
    // An id of 0 stands for no worker.
    expect(getRepairMem(step, row(fields), { ...staff, ...changes })).toMatchObject({ repaierid })
  })

  it.each([
    [TAKE, 0, '不是维修人员'],
    [FINISH, 1, '未修理的不可结束'],
    [ADD_NOTES, 2, '未修理完'],
  ])('refuses $button in status $1', (step, status, reason) => {
    // No member has the code 'usr9', so taking fails at the search for oneself. The other two fail
    // earlier, one status short of what they need.
    expect(getRepairMem(step, row({ status }), { ...staff, ownCode: 'usr9' })).toBe(reason)
  })

  it.each([
    [TAKE, 0, 2],
    [ASSIGN, 1, 2],
    [REASSIGN, 2, 2],
    [FINISH, 2, 3],
    [ADD_NOTES, 3, 3],
  ])('$button sends status $1 as $2', (step, status, sent) => {
    // Taking and assigning raise the status to at least 2. Only `FINISH` at status 2 moves on to
    // 3; notes added at 3 leave it there.
    expect(handlingRecord(step, row({ status }))).toMatchObject({ status: sent })
  })

  it('refuses an order that is finished by now', () => {
    expect(handlingRecord(ASSIGN, row({ status: 3 }))).toBe('维修完的不可修改')
  })

  it('names who acted only when that is not the worker', () => {
    expect(handlingRecord(ASSIGN, row({ repaierid: 2 }), 5)).toMatchObject({ handle_id: 5 })
    // The ids are compared as strings, so '2' and 2 are the same member.
    expect(handlingRecord(TAKE, row({ repaierid: 2 }), '2')).toMatchObject({ handle_id: undefined })
  })
})

it('lists an emergency contact by name, number and types', () => {
  expect(contactOf(XU)).toEqual({ id: 2, name: '许文博', number: '13800000002', types: '水电维修,其他' })
  // Splitting an empty `type` still yields one empty entry, which must not show up as a type.
  expect(contactOf(HAN).types).toBe('')
})
