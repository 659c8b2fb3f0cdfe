/*
 * Checks the list helpers on small tables, often with duplicates, numbers written as texts, or
 * null. They are called through the module's namespace, which the last test hands over whole, so a
 * newly exported helper gets there by itself.
 */
import { describe, expect, it } from 'vitest'
import * as arr from './arr'
import { failuresOf } from './odd-input.fixture'

/**
 * Two rows share the id 1 and the grade 2, which shows who wins among duplicates and that ties
 * keep their order.
 */
const rows = [
  { id: 1, name: '王', grade: 2 },
  { id: 2, name: '李', grade: 1 },
  { id: 1, name: '张', grade: 2 },
]

it('unique keeps the first or the last of what is identical', () => {
  expect(arr.unique<unknown>([1, '1', 1])).toEqual([1, '1'])
  expect(arr.unique(rows, 'id')).toEqual([rows[0], rows[1]])
  expect(arr.unique(rows, 'id', 'last')).toEqual([rows[1], rows[2]])
  expect(arr.unique(null)).toEqual([])
})

describe('sort', () => {
  it('sorts a plain list itself, by value or by text', () => {
    const marks = ['10', '9', '1']
    expect(arr.sort(marks)).toBe(marks)
    expect(marks).toEqual(['1', '9', '10'])
    expect(arr.sort([1, 10, 9], null, 'desc')).toEqual([10, 9, 1])
    expect(arr.sort(['b', 10, 'a'])).toEqual([10, 'a', 'b'])
  })

  it('sorts rows into a new list, key by key and stably', () => {
    const days = [
      { start: 1, made: 5 },
      { start: 2, made: 1 },
      { start: 2, made: 3 },
    ]
    expect(arr.sort(days, 'start,made', 'desc,desc')).toEqual([days[2], days[1], days[0]])
    expect(days[0].made).toBe(5)
    expect(arr.sort(rows, 'grade').map((row) => row.name)).toEqual(['李', '王', '张'])
    // The one 'desc' holds for both keys. Names follow pinyin, zhang after wang and here reversed;
    // by character code 王 would come first.
    expect(arr.sort(rows, ['grade', 'name'], 'desc').map((row) => row.name)).toEqual(['张', '王', '李'])
    // A comparison of one's own also gets the keys; by falling grade, 李 with 1 comes last.
    expect(arr.sort(rows, 'id', (a, b, keys) => (keys[0] === 'id' ? b.grade - a.grade : 0))[2].name).toBe(
      '李',
    )
    expect([arr.sort(rows, []), arr.sort(undefined, 'id')]).toEqual([[], []])
  })
})

// A list of plain values is picked from by position, a list of rows or lists row by row. Keys of
// '' take everything, but null gives an empty object.
it.each([
  [{ id: 1, name: 'a', x: 0 }, 'id,name', undefined, { id: 1, name: 'a' }],
  [{ id: 1, name: 'a', x: 0 }, 'id,name', 'except', { x: 0 }],
  [[{ id: 1, x: 0 }], 'id', 'only', [{ id: 1 }]],
  [[[1, 2, 3]], '0,2', 'only', [[1, 3]]],
  [[1, 2, 3], '0,2', 'only', [1, 3]],
  [[1, 2, 3], '0,2', 'except', [2]],
  [{ a: 1 }, '', 'only', { a: 1 }],
  [null, 'id', 'only', {}],
  [{ a: 1 }, null, 'only', {}],
  [5, 'a', 'only', 5],
])('child(%j, %j, %s) is %j', (value, keys, mode, result) => {
  expect(arr.child(value, keys, mode)).toEqual(result)
})

it('column gives the values of a field, or the rows by one', () => {
  // The fourth row's undefined grade is left out, so the result can be shorter than the list.
  expect(arr.column([...rows, { id: 5, name: '赵', grade: undefined }], 'grade')).toEqual([2, 1, 2])
  expect(arr.column(rows.slice(0, 2), null, 'id')).toEqual({ 1: rows[0], 2: rows[1] })
  expect(arr.column(rows.slice(0, 2), 'name', 'id')).toEqual({ 1: '王', 2: '李' })
})

it('groupBy and arrToMap find rows by a value', () => {
  expect(arr.groupBy(rows, 'grade')).toEqual({ 1: [rows[1]], 2: [rows[0], rows[2]] })
  expect(arr.groupBy(rows, (row) => row.id > 1)).toEqual({ false: [rows[0], rows[2]], true: [rows[1]] })
  expect(arr.arrToMap(rows, 'name').get('李')).toBe(rows[1])
})

// `as` renames, while `is` keeps the old field beside the new one. The third case swaps two names,
// so both values have to come from the untouched row; renaming one after the other in place would
// lose one.
it.each([
  ['mem_id as teachid', false, { teachid: 7, note: 'n', class_id: 3 }],
  ['class_id,mem_id,note as subject_name', true, { class_id: 3, mem_id: 7, subject_name: 'n' }],
  ['note as mem_id,mem_id as note', false, { mem_id: 'n', note: 7, class_id: 3 }],
  ['note is title,mem_id', true, { note: 'n', title: 'n', mem_id: 7 }],
  ['none as other', false, { mem_id: 7, note: 'n', class_id: 3 }],
  [{ mem_id: 'id' }, true, { id: 7 }],
])('alias by %j, only these: %s', (names, onlyListed, result) => {
  const row = { mem_id: 7, note: 'n', class_id: 3 }
  expect(arr.alias(row, names, onlyListed)).toEqual(result)
  expect(arr.alias([row], names, onlyListed)).toEqual([result])
})

it('finds ids whether numbers or texts', () => {
  // Whole entries are compared: '12,20' contains the character 2 but not the entry.
  expect([
    arr.includes(19, '2,19'),
    arr.includes(2, '12,20'),
    arr.includes('5', [5]),
    arr.includes('', ''),
  ]).toEqual([true, false, true, false])
  expect([arr.in_array(['5', '6', '7'], ['1', '6']), arr.in_array(1, '2,3')]).toEqual([true, false])
})

it('calculates with numbers, also with those written as texts', () => {
  // null, '' and 'x' add nothing to the sum: 3 + 10 - 2 = 11.
  const marks = [3, '10', null, '', 'x', -2]
  expect([arr.min(marks), arr.max(marks), arr.sum(marks), arr.average([1, 2, 6])]).toEqual([-2, 10, 11, 3])
  expect(arr.sum([{ n: '2' }, { n: 3 }], 'n')).toBe(5)
  expect([arr.min([]), arr.max(null), arr.sum([]), arr.average([])]).toEqual([0, 0, 0, 0])
})

it('cover fills the fields of a form from a row and adds none', () => {
  const form = { id: 0, name: '' }
  expect(arr.cover(form, rows[0])).toEqual({ id: 1, name: '王' })
  expect([form, arr.cover(form, null)]).toEqual([
    { id: 0, name: '' },
    { id: 0, name: '' },
  ])
})

it('reads a path as far as it goes', () => {
  const store = { user: { list: [{ id: 5 }] } }
  // Objects inherit `constructor`, so the last path shows that inherited fields aren't read.
  expect(['user.list.0.id', 'user.none.id', 'user.constructor'].map((path) => arr.get(store, path))).toEqual([
    5,
    undefined,
    undefined,
  ])
})

it('compares, cuts and mixes lists', () => {
  expect([arr.equalArr([1, 2], [1, 2]), arr.equalArr([1, 2], [2, 1]), arr.equalArr([1], [1, 2])]).toEqual([
    true,
    false,
    false,
  ])
  expect(arr.lenes([1, 2, 3, 4, 5], 2)).toEqual([[1, 2], [3, 4], [5]])
  const pages = arr.random('1-50', 0)
  // Sorts a copy, since `sort` changes a plain list itself and would leave `pages` equal to the
  // result.
  expect(pages).not.toEqual(arr.sort([...pages]))
  expect(arr.sort([...pages])).toEqual(Array.from({ length: 50 }, (_, at) => at + 1))
  expect(new Set(arr.random('1-9', 4)).size).toBe(4)
})

it('shuffle gives every order', () => {
  // Three letters have 3! = 6 orders. With an even shuffle, 500 draws miss one with a chance of
  // about 6 * (5/6)^500, practically never.
  const orders = new Set(Array.from({ length: 500 }, () => arr.shuffle(['a', 'b', 'c']).join('')))
  expect(orders.size).toBe(6)
})

it('no helper throws, whatever it gets', () => expect(failuresOf(arr)).toEqual([]))
