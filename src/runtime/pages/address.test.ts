// @vitest-environment node
import { expect, it } from 'vitest'
import { addQuery, parseQuery, resolveAddress } from './address'

const routes = ['pages_work/clock/index', 'pages_work/clock/detail', 'pages_work/rule/add', 'pages_work/stat']

// Relative addresses start from the folder 'pages_work/clock'. Without its slash,
// 'pages_work/rule/add' would become 'pages_work/clock/pages_work/rule/add', which is no route, so
// the path is taken as it stands. For 'nowhere' neither form is known, and the relative one
// remains.
it.each([
  ['/pages_work/clock/index', 'pages_work/clock/index', ''],
  ['detail?id=7', 'pages_work/clock/detail', 'id=7'],
  ['./detail', 'pages_work/clock/detail', ''],
  ['../rule/add?a=b?c', 'pages_work/rule/add', 'a=b?c'],
  ['../stat', 'pages_work/stat', ''],
  ['pages_work/rule/add', 'pages_work/rule/add', ''],
  ['nowhere', 'pages_work/clock/nowhere', ''],
])('finds "%s" from a neighbouring page', (url, route, query) => {
  expect(resolveAddress(url, 'pages_work/clock/index', (path) => routes.includes(path))).toEqual({
    route,
    query,
  })
})

// '%2520' becomes '%20'; decoding it again would give a space. Only the first '=' of a part
// separates key and value.
it('decodes each value once, and leaves alone what was never encoded', () => {
  expect(parseQuery('name=%E5%BC%A0%2520&rate=满50%减10&url=a?b=c&flag&=x&')).toEqual({
    name: '张%20',
    rate: '满50%减10',
    url: 'a?b=c',
    flag: '',
    '': 'x',
  })
})

it('brings any text and record through a query', () => {
  const values = { text: 'a&b=c%20?#中', zero: 0, record: { list: [1, '&'] }, none: undefined, nothing: null }
  const read = parseQuery(addQuery('id=7', values))
  expect(read).toEqual({ id: '7', text: values.text, zero: '0', record: JSON.stringify(values.record) })
})
