import { expect, it } from 'vitest'
import { formOf, newForm } from './add'
import { softText, systemText, toRow, withScreenshots } from './record'

it('carries screenshots inside the description and takes them out again', () => {
  const screenshots = ['/uploads/a.png', "/uploads/b'c.png"].map((url) => ({ type: 'image', url }))
  const note = withScreenshots("分数<b 时出错\n每次都是<img src='/old.png'></img>", screenshots)
  expect(note).toContain("每次都是<img src='/uploads/a.png'></img>")
  expect(toRow({ id: 1, note })).toMatchObject({ note: '分数<b 时出错\n每次都是', annexList: screenshots })
  expect(toRow({ id: 1, note: "无声<img src=''><audio src='/a.mp3'></audio>" })).toMatchObject({
    note: '无声',
    annexList: [],
  })
})

it('knows the code 0, and shows nothing for an unknown one', () => {
  const report = { id: 1, os: 0, os_version: '11', softtype: 0, soft_version: '2.1' }
  expect([systemText(report), softText(report)]).toEqual(['Windows 11', 'Web网页端(版本：2.1)'])
  expect(formOf(report)).toMatchObject({ id: 1, os: '0', softtype: '0', osversion: '11', softversion: '2.1' })
  expect(softText({ id: 1, softtype: '9' })).toBe('')
})

it.each([
  ['phone', 'app', '2'],
  ['pad', 'app', '3'],
  ['mp', 'mp-weixin', '5'],
  ['mp', 'mp-other', '6'],
  ['phone', 'quickapp-webview', '7'],
  ['watch', 'app', '0'],
])('prefills a report from a %s on %s', (from, uniPlatform, softtype) => {
  expect(newForm({ osName: 'ios', uniPlatform }, from, '打卡失败')).toMatchObject({
    os: '2',
    softtype,
    note: '打卡失败',
  })
})
