/*
 * Checks the text helpers against fixed inputs and results, largely as tables in which each row
 * runs as a test named after its values. Rows with null, numbers or empty texts make sure that odd
 * input gets a plain answer. The last test extends this to everything that `str` exports, together
 * with `toMoney`, by collecting failures and expecting none.
 */
import { describe, expect, it } from 'vitest'
import { toMoney } from './money-words'
import { failuresOf } from './odd-input.fixture'
import * as str from './str'
import { parse, replaceAll, split, trim } from './str'

// Trimming works line by line and drops lines that end up empty, but keeps the kind of line break.
// Several characters are separated by commas: ':,.' strips colons and dots, so '.:a:.' becomes
// 'a'.
it.each<[unknown, str.TrimMode, string, string]>([
  ['  a  ', 'both', '', 'a'],
  ['a\n\nb', 'both', '', 'a\nb'],
  ['a \r\n\r\n b', 'both', '', 'a\r\nb'],
  [' a \n  \n b \n', 'both', '', 'a\nb'],
  [' a \n b ', 'left', '', 'a \nb '],
  [' a \n b ', 'end', '', ' a\n b'],
  [' a b\n c ', 'all', '', 'abc'],
  [':12:00:', 'both', ':', '12:00'],
  ['.:a:.\n:b', 'both', ':,.', 'a\nb'],
  ['a-b-', 'all', '-', 'ab'],
  [null, 'both', '', ''],
  [12, 'both', '', '12'],
])('trim(%j, %s, %j) is %j', (text, mode, characters, result) =>
  expect(trim(text, mode, characters)).toBe(result),
)

it('splits texts, not lists', () => {
  const list = [1, 2]
  // `toBe` demands the very same array, so a caller that changes the result changes its own list.
  expect(split(list)).toBe(list)
  expect([split('2,3 ,15'), split('a b', ''), split('a|b', '|'), split(''), split(null), split(7)]).toEqual([
    ['2', '3 ', '15'],
    ['a', ' ', 'b'],
    ['a', 'b'],
    [],
    [],
    ['7'],
  ])
})

// The replacement is put in literally, even '$&', and a dot in the search matches only a dot. A
// pattern without the g flag still replaces every match, and an empty search changes nothing.
it.each<[unknown, string | string[] | RegExp, string, string]>([
  ['a', 'a', '$&', '$&'],
  ['a.b.c', '.', '', 'abc'],
  ['a+b*c', ['+', '*'], ' ', 'a b c'],
  ['a1b22', /\d+/, '#', 'a#b#'],
  ['abc', '', 'x', 'abc'],
  [null, 'a', 'x', ''],
])('replaceAll(%j, %o, %j) is %j', (text, search, put, result) =>
  expect(replaceAll(text, search, put)).toBe(result),
)

// Pieces compare as numbers, so 10 beats 9 although it sorts lower as text. Missing pieces count
// as 0, which makes 2.0 equal to 2.0.0.
it.each([
  ['1.2.10', '1.2.9', 1],
  ['v2.0', '2.0.0', 0],
  ['1.0', '1.0.1', -1],
  ['10', '9.9', 1],
  ['', undefined, 0],
])('compareVersion(%j, %j) is %i', (a, b, order) => expect(str.compareVersion(a, b)).toBe(order))

// In '京A-12345' the text up to '-' takes 3 characters and the end 2, so 3 of 8 are hidden. If
// nothing would be left to hide, as with 3 + 4 of 7 digits, the text comes back unchanged.
it.each([
  ['13812345678', 'phone', 0, '138****5678'],
  ['1234567', 'phone', 0, '1234567'],
  ['王小明', 'name', 0, '王**'],
  ['zhang@school.cn', 'email', 0, 'z****@school.cn'],
  ['6222021234567890123', 'card', 0, '622202*********0123'],
  ['京A-12345', '-', 2, '京A-***45'],
  ['abcdef', 1, 'e', 'a***ef'],
  ['abcdef', 1, 'x', 'a*****'],
  [null, 1, 0, ''],
])('mask(%j, %j, %j) is %j', (text, start, end, result) => expect(str.mask(text, start, end)).toBe(result))

it.each([
  [0, ''],
  [1, '一'],
  [10, '十'],
  [12, '十二'],
  [20, '二十'],
  [105, '一百零五'],
  [110, '一百一十'],
  [1000, '一仟'],
  [1005, '一仟零五'],
  [1050, '一仟五十'],
  [10001, '一萬零一'],
  [12345, '一萬二仟三百四十五'],
  [100000000, '一億'],
  [100010000, '一億零一萬'],
  [1.5, '一点五'],
  [12.05, '十二点零五'],
  ['abc', ''],
])('toChinese(%j) is %s', (number, text) => expect(str.toChinese(number)).toBe(text))

// Digits are read in groups of four from the right: 120034000 is 1, 2003 and 4000, and the gap
// inside 2003 is read as one 零. Ten digits still work, eleven give an empty text.
it.each([
  [105, '壹佰零伍元整'],
  ['5.00', '伍元整'],
  ['1,000', '壹仟元整'],
  ['￥ 12.34', '壹拾贰元叁角肆分'],
  [0.5, '元伍角'],
  [10010, '壹万零壹拾元整'],
  [100000000, '壹亿元整'],
  [1000000000, '壹拾亿元整'],
  [100001000, '壹亿零壹仟元整'],
  [120034000, '壹亿贰仟零叁万肆仟元整'],
  [12345678901, ''],
  ['abc', ''],
  ['', ''],
])('toMoney(%j) is %s', (amount, text) => expect(toMoney(amount)).toBe(text))

// The minus sign gets no separator after it: in '-123456' the place before the 1 is a word
// boundary, which `\B` rejects.
it.each([
  [null, '0.00'],
  ['x', '0.00'],
  [1000, '1,000.00'],
  [1234567.891, '1,234,567.89'],
  [-123456, '-123,456.00'],
  ['99.5', '99.50'],
])('money(%j) is %s', (amount, text) => expect(str.money(amount)).toBe(text))

it('groups money as asked', () => expect(str.money(1234567, 4, ' ')).toBe('123 4567.00'))

describe('parse', () => {
  it('finds name, mobile and identity number in a pasted text', () => {
    const text = '姓名：王小明，电话:13800138000\r\n身份证号码 11010519491231002X'
    expect(parse(text, true)).toEqual({
      raw: text,
      arr: ['王小明', '13800138000', '11010519491231002X'],
      reg: { chinese: ['王小明'], phone: ['13800138000'], card: ['11010519491231002X'] },
    })
  })

  it('takes what was written without blanks apart', () => {
    expect(parse('李四13900139000(父亲)11010519491231002x', true).reg).toEqual({
      card: ['11010519491231002x'],
      phone: ['13900139000'],
      chinese: ['李四', '父亲'],
      other: ['(', ')'],
    })
  })

  it('sorts by the kinds asked for, and answers without kinds and without text', () => {
    expect(parse('a@b.cn,100010', 'postal').reg).toEqual({ postal: ['100010'], other: ['a@b.cn'] })
    // Without kinds there is no `reg`. The label is dropped, and the repeated 1 is listed once.
    expect(parse(' 电话：1, 1')).toEqual({ raw: '电话：1, 1', arr: ['1'] })
    expect([parse('  ', true), parse(null, true)]).toEqual([{ raw: '', arr: [] }, {}])
  })
})

it('filters blocked words in any case, after the extra ones', () => {
  // Extra words are taken literally, so '.*' removes just these two characters, and 'X' also finds
  // 'x'.
  expect([str.filter('a@b TMD好'), str.filter('操你妈'), str.filter('作业.*x', '.*,X', '-')]).toEqual([
    'ab 好',
    '',
    '作业--',
  ])
  const notice = '早操后在操场集合，不要死记硬背'
  // Harmless words such as 早操 protect the blocked character inside them. Extra words are removed
  // before that check, so 操场 goes when asked for.
  expect([str.filter(notice), str.filter('去死，操！'), str.filter(notice, '操场')]).toEqual([
    notice,
    '去，！',
    '早操后在集合，不要死记硬背',
  ])
})

it('counts, cuts and reads pieces of texts', () => {
  expect(str.getCounts('a+b+a', ['a', '+', 'a', 'z'])).toEqual({ a: 2, '+': 2, z: 0 })
  expect([str.getCounts('aab'), str.getCounts('aab', 'ab b')]).toEqual([
    { a: 2, b: 1 },
    { ab: 1, b: 1 },
  ])
  // The match is greedy within a line, so it runs to the last end mark, and the marks stay in the
  // result. No match gives null, a missing mark false.
  expect([
    str.getInnerStr('x[a]b] [] \n[C]', '[', ']'),
    str.getInnerStr('a', '[', ']'),
    str.getInnerStr('a', '', ']'),
  ]).toEqual([['[a]b] []', '[C]'], null, false])
  expect([
    str.indexOfStr('a=b=c', '='),
    str.indexOfStr('a=b=c', '=', 1),
    str.indexOfStr('a', ''),
    str.indexOfStr(1, '1'),
  ]).toEqual(['b=c', 'b', '', ''])
  expect([str.cut('一二三', 2, '...'), str.cut('一二', 2, '...'), str.cut('👍👍', 1)]).toEqual([
    '一二...',
    '一二',
    '👍',
  ])
  expect([str.splitLen('abcde', 2), str.splitLen('', 2)]).toEqual([['ab', 'cd', 'e'], []])
  expect([str.insert('abc', 1, 'x'), str.length('a👍'), str.length(null)]).toEqual(['axbc', 2, 0])
})

it('reads numbers, signed amounts and telephone numbers', () => {
  expect(['6px', 6, '-1.5em', 'auto', null, NaN].map(str.getNumber)).toEqual([6, 6, -1.5, 0, 0, 0])
  expect(['-1', 2, '+3', 'x', null].map(str.offset)).toEqual([
    ['-', 1],
    ['+', 2],
    ['+', 3],
    ['+', NaN],
    ['+', NaN],
  ])
  expect(['王 138 0013 8000', '办公室010-12345678', '87654321转1', 'x', ''].map(str.mobile)).toEqual([
    '13800138000',
    '010-12345678',
    '87654321',
    '',
    '',
  ])
})

// The result is as long as the padding: '00' + '123' is cut to '23'. Width 0 must give an empty
// text early, since `slice(-0)` would keep everything.
it('pads and cuts to the width', () => {
  expect([
    str.padLeft(7),
    str.padLeft(123),
    str.padLeft('a', 3, '*'),
    str.padLeft(null),
    str.padLeft(1, 0),
  ]).toEqual(['07', '23', '**a', '00', ''])
})

it('hashes by content, held to 32 bits', () => {
  expect([str.hash(''), str.hash('a'), str.hash('hello world, hello')]).toEqual([0, 97, -531983206])
  expect(str.hash({ a: 1 })).toBe(str.hash('{"a":1}'))
})

// Case and the first underscore don't count. 'ab' and 'B' share one of three characters in total,
// and 1 / 3 * 200 is 66.67. Two empty texts give 0 instead of dividing by zero.
it('scores likeness', () => {
  expect([
    str.similar('请假_', '请假'),
    str.similar('请假', '作业'),
    str.similar('', ''),
    str.similar('ab', 'B'),
  ]).toEqual([100, 0, 0, expect.closeTo(66.67, 1)])
})

it('changes letter case', () => {
  expect([1, 2, 3, 4, 5, 6].map((mode) => str.toCase('heLLo wOrld 你', mode))).toEqual([
    'Hello World 你',
    'hELLO wORLD 你',
    'HEllO WoRLD 你',
    'HELLO WORLD 你',
    'hello world 你',
    'heLLo wOrld 你',
  ])
})

it('makes identifiers that differ and fit an element id', () => {
  const ids = Array.from({ length: 100 }, str.uuid)
  expect(new Set(ids).size).toBe(100)
  expect(ids.every((id) => /^[\w-]{36}$/.test(id))).toBe(true)
})

// `str` is the whole module, so a newly exported helper is covered without being listed here.
it('no helper throws, whatever it gets', () => expect(failuresOf({ ...str, toMoney })).toEqual([]))
