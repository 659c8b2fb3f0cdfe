/*
 * Pins down how the general helpers treat ordinary and odd input, mostly as tables of a value and
 * its expected result. One mounted component and one record that contains itself are shared by
 * several tests, as values that a careless walk would take apart or follow forever. The timing
 * helpers run on a fake clock. At the end, all helpers together are tried with odd input and may
 * not throw.
 */
import { createApp, h, reactive } from 'vue'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { obj2strClass, obj2strStyle, str2objStyle } from './attributes'
import { failuresOf } from './odd-input.fixture'
import { promisify, retFnParameter, retMsg } from './callbacks'
import { checkCardid, checkPwd, checkSms, isMailUrl, isTelUrl, isWebUrl } from './checks'
import {
  check,
  checkForm,
  plainMobile,
  clone,
  debounce,
  doFn,
  empty,
  equal,
  merge,
  parse,
  stringify,
  throttle,
  type Format,
  unit,
} from './utils'
import { utils } from './utils-module'

/**
 * Goes up with each drawing of `component`, which lets the `doFn` test see that a new drawing came
 * before the handler.
 */
let renders = 0
const component = createApp({ render: () => h('i', ++renders) }).mount(document.createElement('div'))

/**
 * Its other field is empty, so the reference to itself alone decides whether the record counts as
 * filled.
 */
const loop: Record<string, unknown> = { nothing: 0 }
loop.self = loop

describe('empty', () => {
  // Texts that read as the number zero are empty in whatever notation, such as "0x0" or "0e5". A
  // record is empty if all its fields are, at any depth.
  it.each([
    [null],
    [undefined],
    ['NULL'],
    ['Undefined'],
    [0],
    [-0],
    [NaN],
    [false],
    [''],
    ['  '],
    [' \t\r\n'],
    ['0'],
    ['00'],
    ['0.0'],
    [' 0 '],
    ['0e5'],
    ['0x0'],
    [[]],
    [new Map()],
    [{}],
    [{ a: 0, b: '' }],
    [{ a: 0, b: '', c: null, d: [] }],
    [{ a: { b: { c: 'null' } } }],
  ])('takes %j as empty', (value) => expect(empty(value)).toBe(true))

  // A list with an item is filled even if that item is empty, unlike a record with empty fields.
  // An empty `Set` counts as filled, although an empty `Map` doesn't.
  it.each([
    [' a '],
    ['0a'],
    [1],
    [Infinity],
    [true],
    [[0]],
    [[null]],
    [new Map([[0, 0]])],
    [{ a: [0] }],
    [new Date(0)],
    [() => {}],
    [/x/],
    [new Set()],
    [loop],
  ])('takes %o as filled', (value) => expect(empty(value)).toBe(false))

  it('never takes a component apart', () => expect(empty(component)).toBe(false))

  // With `false` as the second argument, just null, undefined and their names as texts are empty.
  // With `true` as the third, undefined alone is.
  it('knows only absent values when not deep, only the missing one when asked', () => {
    for (const value of [0, '', [], false, {}]) expect(empty(value, false)).toBe(false)
    for (const value of [null, undefined, 'null', 'UNDEFINED']) expect(empty(value, false)).toBe(true)
    expect([undefined, null, 0, 'undefined'].map((value) => empty(value, true, true))).toEqual([
      true,
      false,
      false,
      false,
    ])
  })
})

// The kind may be written in capitals. "jsonstring" accepts the JSON of a list or a record, so "1"
// and "null" fail although they are valid JSON.
it.each([
  [null, 'object', false],
  [[], 'object', false],
  [[], 'array', true],
  [{}, 'OBJECT', true],
  [new Map(), 'object', false],
  [NaN, 'number', true],
  [async () => {}, 'function', true],
  [false, 'bool', true],
  [new Date(), 'quote', true],
  ['', 'quote', false],
  ['[1]', 'jsonstring', true],
  ['{"a":1}', 'jsonstring', true],
  ['1', 'jsonstring', false],
  ['null', 'jsonstring', false],
  ['{a', 'jsonstring', false],
  [undefined, 'undefined', false],
])('check(%o, %s) is %s', (value, kind, result) => expect(check(value, kind)).toBe(result))

it('check names the kind', () => {
  const values = [
    null,
    undefined,
    'a',
    1,
    true,
    [],
    {},
    new Map(),
    /a/,
    new Date(),
    component,
    reactive(new Map()),
  ]
  // Null and undefined have no kind. A reactive `Map` is still recognised through its proxy.
  expect(values.map((value) => check(value))).toEqual([
    '',
    '',
    'String',
    'Number',
    'Boolean',
    'Array',
    'Object',
    'Map',
    'RegExp',
    'Date',
    'Object',
    'Map',
  ])
})

describe('parse and stringify', () => {
  // The second value is returned for what can't be read, and also for "null"; if it is undefined,
  // the result is an empty list. It can steer the reading too: with a `Map` as fallback, a list of
  // pairs becomes a `Map`, while "[1]" holds no pairs and stays a list.
  it.each([
    ['abc', {}, {}],
    ['null', {}, {}],
    [null, undefined, []],
    ['', undefined, []],
    ['{"a":[1]}', undefined, { a: [1] }],
    ['12', undefined, 12],
    [() => 1, 'other', 'other'],
    [loop, 'other', 'other'],
    ['{"__isMap":true,"data":[["a",1]]}', undefined, new Map([['a', 1]])],
    ['{"__isMap":true,"data":[1]}', 'other', 'other'],
    ['[["a",1]]', new Map(), new Map([['a', 1]])],
    ['[1]', new Map(), [1]],
  ])('parse(%o, %o) gives %o', (value, fallback, result) => expect(parse(value, fallback)).toEqual(result))

  it('gives copies whose change stays with them, and components themselves', () => {
    const store = reactive({ user: { classes: [{ id: 1 }] } })
    const copy = parse(store.user)
    // Writing to the copy must not reach the reactive source, where it would change the store.
    copy.classes[0].id = 2
    expect(store.user.classes[0].id).toBe(1)
    expect(parse(component)).toBe(component)
  })

  it('writes texts unchanged, maps so that they come back, and nothing for what has no JSON', () => {
    const map = new Map<unknown, unknown>([[1, { a: 'b' }]])
    // A `Map` is written with a marker, so that it comes back as one, here with its key still a
    // number.
    expect(parse(stringify(map))).toEqual(map)
    // A text passes through unchanged even if it is no valid JSON. A loop or a function gives an
    // empty text instead of an error.
    expect([stringify('{a'), stringify(null), stringify(loop), stringify(() => 1)]).toEqual([
      '{a',
      '',
      '',
      '',
    ])
    expect(stringify({ a: undefined, b: [1] })).toBe('{"b":[1]}')
  })
})

// Each part of the text is judged by itself: in "0 8" the zero stays bare and the 8 becomes "8px".
// Parts with a unit or a keyword stay as they are. A missing value gives "auto", but an empty text
// stays empty.
it.each([
  [10, '10px'],
  ['10 20', '10px 20px'],
  [0, '0'],
  ['', ''],
  ['-5', '-5px'],
  ['1.5rem', '1.5rem'],
  ['0 8', '0 8px'],
  ['.5 auto 50%', '.5px auto 50%'],
  ['1.5e+5', '1.5e+5px'],
  ['1e+5', '1e+5'],
  ['12.', '12.px'],
  [undefined, 'auto'],
])('unit(%j) is %j', (value, text) => expect(unit(value)).toBe(text))

describe('clone, merge and equal', () => {
  it('copies to the bottom, also from the store, and shares only what is no data', () => {
    const source = reactive({
      list: [{ a: 1 }],
      when: new Date(5),
      map: new Map([['k', { b: 1 }]]),
      none: undefined,
    })
    const copy = clone(source)
    expect(copy).toEqual(source)
    copy.list[0].a = 2
    copy.map.get('k')!.b = 2
    expect([source.list[0].a, source.map.get('k')!.b]).toEqual([1, 1])
    expect(clone(component)).toBe(component)
    const twin = clone(loop)
    expect(twin).not.toBe(loop)
    // The copy has to point to itself. A reference to the source would tie the two together again.
    expect(twin.self).toBe(twin)
  })

  it('merges records into a new one, later ones winning', () => {
    const first = { a: { x: 1, list: [1, 2] }, b: 1 }
    // Records are merged field by field, but a list replaces the earlier one as a whole: [1, 2]
    // and [3] give [3]. A null also wins over an earlier value.
    expect(merge<object>(first, { a: { y: 2, list: [3] } }, { b: null })).toEqual({
      a: { x: 1, y: 2, list: [3] },
      b: null,
    })
    expect(first).toEqual({ a: { x: 1, list: [1, 2] }, b: 1 })
  })

  it('lets no outside record reach a prototype', () => {
    // `JSON.parse` makes "__proto__" an ordinary field of the record. A plain assignment under
    // that name while copying would set a prototype instead.
    const hostile = JSON.parse('{"__proto__":{"admin":true},"constructor":{"prototype":{"admin":true}}}')
    // The fresh `{}` shows whether the prototype that all plain objects share was changed on the
    // way.
    for (const made of [merge({}, hostile), clone(hostile), {}]) expect(made).not.toHaveProperty('admin')
  })

  // The order of fields doesn't matter, but their names do, even if both values are undefined. NaN
  // equals itself here, unlike with `===`, and a number never equals its text.
  it.each([
    [{ a: [1, { b: 2 }] }, { a: [1, { b: 2 }] }, true],
    [{ a: 1, b: 2 }, { b: 2, a: 1 }, true],
    [{ a: undefined }, { b: undefined }, false],
    [[1, 2], [2, 1], false],
    [NaN, NaN, true],
    [new Date(1), new Date(2), false],
    [1, '1', false],
  ])('equal(%o, %o) is %s', (a, b, result) => expect(equal(a, b)).toBe(result))
})

// Each row has a format, values that must pass and values that must not. A phone number may also
// be given as a number. A full-width colon fails in a time, and "24:00" is the last time of day
// that passes.
it.each<[Format, unknown[], unknown[]]>([
  [
    'phone',
    ['13800138000', 19912345678],
    ['12800138000', '1380013800', '138001380001', ' 13800138000', null],
  ],
  ['tel', ['010-12345678', '05718765432', '8765432', '400-123-4567'], ['110', '13800138000', '010-']],
  ['email', ['a.b@school.edu.cn'], ['a@b', '@b.cn', 'a b@c.cn', 'a@b..cn']],
  ['card', ['11010519491231002X', '11010519491231002x'], ['110105491231002', '110105194913310021']],
  ['carno', ['京A12345', '京AD12345', '京A12345D', '粤B1234学'], ['京112345', '京A1234', '京A123456']],
  ['qq', ['10001'], ['01234', '123']],
  ['postal', ['100010'], ['10001', '10001a']],
  ['chinese', ['王小明'], ['王a', '']],
  [
    'date',
    ['2024', '2024-3', '2024/03/05', '2024-3-5 08:30', '2024-03-05 08:30:59'],
    ['24-1-1', '2024-13', '2024-1-32'],
  ],
  ['date', [], ['2024-03-05 08：30', '2024-03-05 25:00', '08:30', '20240305']],
  ['datetime', ['08:30', '23:59:59', '24:00'], ['24:01', '8', '08:60', '08：30']],
])('checkForm knows %s', (format, right, wrong) => {
  // Filtering leaves the misjudged values, so a failing test names them.
  expect(right.filter((value) => !checkForm(value, format))).toEqual([])
  expect(wrong.filter((value) => checkForm(value, format))).toEqual([])
})

// Spaces, hyphens, the country code in its forms "+86", "0086" and "86" and invisible direction
// marks are dropped. If no mobile number of this form is left, the text comes back untouched,
// which keeps user names such as "zs138 0000 1000" intact.
it.each([
  ['138 0000 1000', '13800001000'],
  ['+86 138-0000-1000', '13800001000'],
  ['\u202d(0086) 13800001000\u202c', '13800001000'],
  ['8613800001000', '13800001000'],
  ['zs138 0000 1000', 'zs138 0000 1000'],
  ['teacher 1', 'teacher 1'],
  ['+852 1380 0001', '+852 1380 0001'],
])('plainMobile reads %j as %j', (text, number) => expect(plainMobile(text)).toBe(number))

it('checkForm parts the date forms', () => {
  const forms: Format[] = ['date0', 'date1', 'date2', 'date3']
  const texts = ['2024-1-5', '2024/1/5', '2024', '2024-01', '2024/1']
  // Lists the forms that accept each text. Each has exactly one, so the forms don't overlap for
  // these texts: full date with hyphens, full date with slashes, year alone, year and month.
  expect(texts.map((text) => forms.filter((form) => checkForm(text, form)))).toEqual([
    ['date0'],
    ['date1'],
    ['date2'],
    ['date3'],
    ['date3'],
  ])
})

it('rates passwords and checks codes and identity numbers', () => {
  // "aB1-" and "abcdE-12" mix the same four kinds of characters, yet get 1 and 5: a password that
  // is too short stays at the bottom. From "abcdef" to "abcdeF", one more kind adds a point.
  expect(['aB1-', 'abcdef', 'abcdeF', 'abcdE-12', '......'].map(checkPwd)).toEqual([1, 2, 3, 5, 2])
  expect([
    checkSms('012345'),
    checkSms('01234'),
    checkSms('0123456'),
    checkSms('01234a'),
    checkSms('0123', 4),
  ]).toEqual([true, false, false, false, true])
  // The last character is a check digit computed from the other 17. For these it is X, so the same
  // number with a 1 at the end is wrong.
  expect([checkCardid('11010519491231002X'), checkCardid('110105194912310021')]).toEqual([true, false])
})

it('retMsg leaves out what is empty', () => {
  expect(retMsg('', {})).toEqual({ errMsg: 'fail' })
  expect(retMsg('x', [1], '')).toEqual({ errMsg: 'fail', msg: 'x', data: [1] })
})

it('promisify settles by the callbacks it puts into a copy of the options', async () => {
  const options = { url: '/a' }
  const call = vi.fn((given: Record<string, unknown>, more: unknown) => {
    // Calls back through the second name of each group, which works only if all listed names get a
    // callback, not just the first.
    const answer = given[more === 'bad' ? 'oops' : 'done']
    if (typeof answer === 'function') answer(given.url)
  })
  // The names can come as a text with commas or as a list.
  const asked = promisify(call, 'success,done', ['fail', 'oops'])
  await expect(asked(options, 'good')).resolves.toBe('/a')
  await expect(asked(options, 'bad')).rejects.toBe('/a')
  expect(options).toEqual({ url: '/a' })
})

// Only addresses with https pass here. A document file at the end of an address isn't a page, but
// the row with a query behind the file name passes.
it.each([
  ['https://s.cn/a.pdf?x=1', true],
  ['HTTPS://s.cn/docs/index.html', true],
  ['https://s.cn', true],
  ['https://s.cn/docs/teacher', true],
  ['https://s.cn/uploads/a.pdf', false],
  ['http://localhost/docs', false],
  ['https://s.cn.', false],
  ['/docs/index.html', false],
  [null, false],
])('isWebUrl(%s) is %s', (address, page) => expect(isWebUrl(address)).toBe(page))

it('reads mail and telephone links', () => {
  // A match returns the address without its scheme rather than `true`.
  expect([isMailUrl('mailto:a@b.cn'), isMailUrl('a@b.cn'), isMailUrl('mailto:a')]).toEqual([
    'a@b.cn',
    false,
    false,
  ])
  expect([isTelUrl('tel:13800138000'), isTelUrl('tel:010-12345678'), isTelUrl('tel:x')]).toEqual([
    '13800138000',
    '010-12345678',
    false,
  ])
})

it('turns records into class and style texts, and style texts back', () => {
  expect(obj2strClass({ on: 1, off: 0, big: 'x', none: null })).toBe('on big ')
  // Names are turned from camel case into hyphens, except custom properties, whose names are
  // case-sensitive in CSS. A zero is a real value and is kept.
  expect(obj2strStyle({ color: 'red', fontSize: '12px', '--myGap': 0 })).toBe(
    'color:red;font-size:12px;--myGap:0;',
  )
  // The semicolon and the colon inside the parentheses belong to the value and must not split it.
  expect(str2objStyle('color: red; background:url(data:image/png;base64,AA==) top;')).toEqual({
    color: 'red',
    background: 'url(data:image/png;base64,AA==) top',
  })
})

it('names the parameters of a function', () => {
  // The comma inside the default value must not be taken for one between parameters, and the dots
  // of the rest parameter aren't part of its name.
  expect(retFnParameter((a: number, b = [1, 2], ...rest: string[]) => [a, b, rest])).toEqual([
    'a',
    'b',
    'rest',
  ])
  expect(retFnParameter((only: number) => only)).toEqual(['only'])
  expect([retFnParameter(() => 1), retFnParameter({}), retFnParameter(1)]).toEqual([[], [], undefined])
})

describe('gates', () => {
  beforeEach(() => void vi.useFakeTimers())
  afterEach(() => {
    // Lets pending waits run out while the fake clock is still in place, so that no closed gate is
    // carried into the next test.
    vi.runAllTimers()
    vi.useRealTimers()
  })

  // The first call runs at 0 ms. The one at 300 ms is still held back by the default wait, and the
  // one at 500 ms runs. With a wait of 300 ms, the next runs at 800 ms, which makes three.
  it('throttle runs a double tap once, at once, and opens again', () => {
    const submit = vi.fn()
    expect(throttle(submit)).toBeUndefined()
    throttle(submit)
    vi.advanceTimersByTime(300)
    throttle(submit)
    expect(submit).toHaveBeenCalledTimes(1)
    vi.advanceTimersByTime(200)
    throttle(submit, 300)
    vi.advanceTimersByTime(300)
    throttle(submit, 300)
    expect(submit).toHaveBeenCalledTimes(3)
  })

  // The error goes to the console and doesn't reach the caller of `throttle`.
  it('reports a failing handler and goes on', () => {
    const report = vi.spyOn(console, 'error').mockReturnValue()
    throttle(() => {
      throw new Error('broken')
    })
    expect(report).toHaveBeenCalledOnce()
  })

  // The call at 90 ms starts the wait anew, so nothing has run at 180 ms, and the single run comes
  // at 190 ms.
  it('debounce waits until the calls have stopped', () => {
    const search = vi.fn()
    debounce(search, 100)
    vi.advanceTimersByTime(90)
    debounce(search, 100)
    vi.advanceTimersByTime(90)
    expect(search).not.toHaveBeenCalled()
    vi.advanceTimersByTime(10)
    expect(search).toHaveBeenCalledOnce()
  })

  it('doFn draws the component anew, then runs the handler once', async () => {
    const before = renders
    const handler = vi.fn(() => expect(renders).toBe(before + 1))
    expect(doFn.call(component, handler)).toBe(true)
    expect(doFn.call(component, undefined)).toBe(false)
    await component.$nextTick()
    // The handler may run one microtask after the drawing, so waiting for `$nextTick` alone could
    // be too early.
    await Promise.resolve()
    expect(handler).toHaveBeenCalledOnce()
  })
})

describe('the generic helpers of the runtime', () => {
  const generic = globalThis as unknown as {
    forEach(value: unknown, handler: (...values: unknown[]) => void): void
    deepClone(value: unknown): unknown
    deepMerge(...sources: unknown[]): unknown
  }

  it('walk, copy and merge as every script expects', () => {
    const seen: unknown[] = []
    for (const value of [['a'], { k: 1 }, 5, null])
      generic.forEach(value, (item, key) => seen.push([item, key]))
    // A single value is walked like a list with one item, so 5 comes with the key 0, and null is
    // skipped.
    expect(seen).toEqual([
      ['a', 0],
      [1, 'k'],
      [5, 0],
    ])
    const source = { list: [{ a: 1 }], when: new Date(), none: null }
    // A `Date` comes out as an empty record, because this copy takes over nothing but the fields.
    // That differs from `clone`.
    expect(generic.deepClone(source)).toEqual({ list: [{ a: 1 }], when: {}, none: null })
    // A list inside a record becomes a record with its indexes as keys. The later null leaves `a`
    // as it was, while `c`, which had no value before, becomes an empty record. The bare 7 lands
    // under the key 0.
    expect(generic.deepMerge({ a: { x: 1 }, b: 2 }, { a: { y: [1] }, c: null }, { a: null }, 7)).toEqual({
      a: { x: 1, y: { 0: 1 } },
      b: 2,
      c: {},
      0: 7,
    })
  })
})

it('no helper throws, whatever it gets', () => {
  // Helpers that start timers do so on the fake clock, and reports of failing handlers stay out of
  // the test output.
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockReturnValue()
  expect(failuresOf(utils)).toEqual([])
  vi.useRealTimers()
})
