import { expect, test } from 'vitest'
import { withNumbers } from './numbers'

test('texts and null become numbers, a missing field stays out of later requests', () => {
  const sent: { id: string; status: number; total: number; type?: number } = JSON.parse(
    '{ "id": "07", "status": "4", "total": null }',
  )
  expect(JSON.stringify(withNumbers(sent, 'status', 'total', 'type'))).toBe(
    '{"id":"07","status":4,"total":0}',
  )
})
