import { expect, test } from 'vitest'
import { rank } from '@/common/stat/ranking'
import { $uStore } from '@/store'
import { TABS } from './stat'

test('a work log counts in each stage of its grades', () => {
  $uStore(
    'vuex_user.grade',
    [1, 2, 7, 8].map((value) => ({
      value,
      stage: value < 7 ? 1 : 2,
      stagename: value < 7 ? '小学' : '初中',
    })),
  )
  const rows = [
    { grade_ids: '1,7', total: 2 },
    { grade_ids: '', total: 1 },
    { grade_ids: '2', total: 4 },
  ]
  const figures = TABS[0].read(rows as never, 0)
  expect(figures.dataArr.map(({ name, value }) => name + value)).toEqual(['小学6', '初中2', '其它1'])
  expect(rank(figures, figures.dataArr[1], '', 10)).toMatchObject([rows[0]])
})

test('somebody who reported several repairs ranks once', () => {
  const rows = [
    { type: 0, memid: 7, memname: '甲', total: 1 },
    { type: 1, memid: 9, memname: '乙', total: 2 },
    { type: 1, memid: 7, memname: '甲', total: 2 },
  ]
  const repairs = TABS.find(({ name }) => name === '报修服务')!.read(rows as never, 0)
  expect(rank(repairs, undefined, '', 10).map(({ memname, total }) => memname! + total)).toEqual([
    '甲3',
    '乙2',
  ])
})
