/*
 * Checks how `toRow` splits a letter's HTML between the list and the form.
 */
import { expect, test } from 'vitest'
import { toRow } from './record'

test('a row has plain text and pictures apart, and keeps paragraphs and video for the form', () => {
  const html = '<p>路滑</p><p>请修补</p><p><video src="/uploads/a.mp4" controls></video></p>'
  // The picture's whole paragraph must be gone from `html`, not just its tag.
  const content = `${html}<p><img src="/uploads/b.jpg" alt="跑道"></p>`
  expect(toRow({ id: 1, title: '', type: 1, anonymous: 0, content })).toMatchObject({
    html,
    content: '路滑\n请修补',
    url: '/uploads/a.mp4',
    annexList: [{ url: '/uploads/b.jpg', name: '跑道' }],
  })
})
