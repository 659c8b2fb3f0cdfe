/*
 * Checks the pure list functions behind the message page with plain objects, so nothing is mounted
 * or requested. Lists go through `arranged` first, and its rows then feed `withPage` and
 * `withoutPending`.
 */
import { expect, test } from 'vitest'
import { addressOf, arranged, HANDLED, PENDING, withoutPending, withPage } from './message'

test('unread messages come first, then the newest, each once and with a title', () => {
  const received = [
    { id: 1, title: 'read', reader: 'usr2,usr1|2024', timestamp: 90 },
    { id: 2, title: 'old', reader: 'usr11', timestamp: 10 },
    { id: 3, title: '', timestamp: 50 },
    { id: 2, title: 'again', timestamp: 99 },
  ]
  // Of the two rows with id 2 the first wins, hence "old". It stays unread for usr1, since codes
  // are compared whole and "usr11" differs; "usr1|2024" counts once its suffix is cut.
  expect(arranged(received, 'usr1').map(({ id, title, noread }) => [id, title, noread])).toEqual([
    [3, '新消息提醒', 1],
    [2, 'old', 1],
    [1, 'read', 0],
  ])
})

test.each([
  ['/pages_work/repair/repair', 'id=7', '/pages_work/repair/repair?id=7'],
  ['/pages_work/repair/repair', '?id=7', '/pages_work/repair/repair?id=7'],
  ['/pages_work/repair/repair', '', '/pages_work/repair/repair'],
  ['', 'id=7', ''],
])('%j with the query %j leads to %j', (url, query, address) => {
  expect(addressOf({ id: 1, url, query })).toBe(address)
})

test('the pending count follows the service and never falls below nothing', () => {
  const rows = arranged([{ id: 1 }, { id: 2 }], 'usr1')
  const more = arranged([{ id: 2 }, { id: 3 }], 'usr1')
  const lists = withPage(withPage({ send: [] }, PENDING, 1, rows, 3), PENDING, 2, more, 3)
  expect(lists).toMatchObject({ send: [], no: [{ id: 1 }, { id: 2 }, { id: 3 }], nototal: 3 })
  expect(withPage(lists, HANDLED, 1, rows, 2)).toMatchObject({ deal: [{ id: 1 }, { id: 2 }], nototal: 3 })
  // The total drops from 3 to 2 along with the row, and the text '2' matches the numeric id.
  expect(withoutPending(lists, ['2'])).toMatchObject({ no: [{ id: 1 }, { id: 3 }], nototal: 2 })
  expect(withoutPending({ nototal: 1 }, [8, 9])).toEqual({ no: [], nototal: 0 })
})
