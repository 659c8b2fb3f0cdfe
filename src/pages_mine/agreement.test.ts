import { expect, it } from 'vitest'
import { documentAddress, isAt } from './agreement'

it.each([
  [undefined, 'https://school.test/agreement/oaapp.html?v=5'],
  ['oaapp.html', 'https://school.test/oaapp.html?v=5'],
  ['http://docs.test/a?id=3', 'http://docs.test/a?id=3&v=5'],
  ['javascript:alert(1)', 'https://school.test/javascript:alert(1)?v=5'],
  ['httpx:run', ''],
])('finds the document %s', (web, address) => {
  expect(documentAddress(web, 'https://school.test/', 5)).toBe(address)
})

it.each([
  ['https://school.test/docs/teacher', true],
  ['http://cdn.test/a.html', true],
  ['https://files.test/a.html', true],
  ['https://school.test.evil.test/', false],
  ['https://school.test@evil.test/', false],
  ['https://school.test:8443/', false],
  ['https://%/', false],
])('%s is at one of the hosts: %s', (address, expected) => {
  expect(isAt(['https://school.test/', 'uploads#cdn.test|files.test', ''], address)).toBe(expected)
})
