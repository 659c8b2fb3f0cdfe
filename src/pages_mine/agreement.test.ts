import { expect, it } from 'vitest'
import { documentAddress } from './agreement'

it.each([
  [undefined, 'https://school.test/agreement/oaapp.html?v=5'],
  ['oaapp.html', 'https://school.test/oaapp.html?v=5'],
  ['http://docs.test/a?id=3', 'http://docs.test/a?id=3&v=5'],
  ['javascript:alert(1)', 'https://school.test/javascript:alert(1)?v=5'],
  ['httpx:run', ''],
])('finds the document %s', (web, address) => {
  expect(documentAddress(web, 'https://school.test/', 5)).toBe(address)
})
