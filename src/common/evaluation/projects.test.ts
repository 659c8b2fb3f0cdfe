/*
 * Checks how evaluation projects are filtered, dressed with icons and turned into page openings.
 * The expected openings are plain data, so nothing navigates here; `openProject` would emit
 * `subEvaluate` to the opened page.
 */
import { expect, test } from 'vitest'
import { evaluateType, ownWork, projectsOf, schoolWork, type EvaluationProject } from './projects'

const project = (name: string, more: Partial<EvaluationProject> = {}): EvaluationProject => ({
  id: 7,
  name,
  type: 1,
  ...more,
})

test('each project gets a glyph: its own, that of its name, or the next one among its kind', () => {
  // The kind is passed as text although rows hold a number, since both are compared as strings.
  // Filtering comes before numbering, so the row of type 2 takes no position.
  const looks = (rows: EvaluationProject[]) => projectsOf(rows, '1').map(({ icon, color }) => [icon, color])
  expect(
    looks([
      project('德育工作'),
      project('别的', { type: 2 }),
      project('美育', { icon: 'bureau icon-art' }),
      project('劳动', { icon: 'icon-own', color: '#123456' }),
      project('校园文化', { color: '#123456' }),
    ]),
  ).toEqual([
    ['icon-moral', '#2A82E4'],
    ['bureau icon-art', '#AC33C1'],
    ['icon-own', '#123456'],
    // The fourth project without an icon gets the fourth icon. An icon from the list gets the colour listed with it.
    ['icon-moral', '#2A82E4'],
  ])
  // The list has 20 glyphs, so position 20 wraps round to the first: 20 % 20 = 0.
  expect(looks(Array.from({ length: 21 }, () => project('新项目')))[20]).toEqual(['icon-danghui', '#FF5733'])
})

test('a kind has the id that the dictionary gives it', () => {
  const entry = { id: 12, datagroup: '教育评价', datavalue: '教学评价' }
  expect(evaluateType([{ ...entry, datagroup: '其他', id: 3 }, entry], '教学评价')).toBe(12)
  expect(evaluateType(JSON.stringify([entry]), '教学评价')).toBe(12)
  // Whatever yields no matching entry ends in 0, even a list holding null.
  for (const none of [undefined, null, '', [], [null], {}]) expect(evaluateType(none, '教学评价')).toBe(0)
})

test('a project opens its page, and hands over what hangs below it', () => {
  const sub = [{ id: 8, name: '课堂教学' }]
  const title = 'A&B 100%'
  expect(ownWork('督导评价', project(title))).toEqual({
    url: '/pages_work/supervision/index',
    query: { evaluate: '7', title },
  })
  expect(ownWork('教学评价', project(title, { sub: '[]' }))).toEqual({
    url: '/pages_work/teaching/itemlist',
    query: { evaluate: '7', title },
  })
  // JSON text in `sub` is parsed, and having sub-projects switches the id from `evaluate` to
  // `pid`.
  expect(ownWork('教学评价', project(title, { sub: JSON.stringify(sub) }))).toEqual({
    url: '/pages_work/teaching/index',
    query: { pid: '7', title },
    subEvaluate: sub,
  })
  // Unlike `ownWork`, this returns `subEvaluate` even when it is empty.
  expect(schoolWork('教学评价', project(title), { id: 106, name: 'A&B#1' })).toEqual({
    url: '/pages_work/teaching/index',
    query: { title, evaluate: '7', schoolname: 'A&B#1', school_id: '106' },
    subEvaluate: [],
  })
})
