/*
 * Checks that hidden tiles survive being stored and applied again, and that a layout which doesn't
 * fit the catalogue hides nothing. `offeredTo` copies each entry, so a test can set `show` without
 * changing the shared catalogue.
 */
import { expect, test } from 'vitest'
import { offeredTo } from './catalogue'
import { layoutOf, withLayout } from './layout'

const sections = () => offeredTo({ role: 'teach', userInfo: { uniquecode: 'usr1' }, hasable: false })
/**
 * One list of names for each section, so [[], []] means that both sections show all their tiles.
 */
const hiddenOf = (saved: unknown) =>
  withLayout(sections(), saved).map(({ functionList }) =>
    functionList.filter(({ show }) => !show).map(({ name }) => name),
  )

test('a layout comes back as it was kept, also as JSON text', () => {
  const arranged = sections()
  arranged[0].functionList[2].show = false
  arranged[1].functionList[0].show = false
  const kept = layoutOf(arranged)
  expect(kept[0].functionList).toContainEqual({ path: '/pages_teach/task/index', show: false })
  // Modules without a page can't be distinguished by their path, so they aren't stored.
  expect(kept[0].functionList.every(({ path }) => path)).toBe(true)
  expect(hiddenOf(kept)).toEqual([['任务分配'], ['今日课堂']])
  expect(hiddenOf(JSON.stringify(kept))).toEqual([['任务分配'], ['今日课堂']])
})

/**
 * The path belongs to 办公管理, the first section. Stored under another title, or after an entry of
 * the same path with `show: true`, it must have no effect.
 */
const hideTasks = [{ path: '/pages_teach/task/index', show: false }]

test.each([
  ['another title at its place', [{ title: '教学教研', functionList: hideTasks }]],
  ['a module that is gone', [{ title: '办公管理', functionList: [{ path: '/gone', show: false }] }]],
  ['an entry without a path', [{ title: '办公管理', functionList: [{ path: '', show: false }] }]],
  [
    'a later entry of the same path',
    [{ title: '办公管理', functionList: [{ ...hideTasks[0], show: true }, ...hideTasks] }],
  ],
  ['nothing', undefined],
  ['no list', { title: '办公管理' }],
  ['a broken one', [null, 5, { title: '办公管理', functionList: [null, 'x'] }]],
])('a layout with %s hides nothing', (_what, saved) => {
  expect(hiddenOf(saved)).toEqual([[], []])
})
