import { beforeEach, expect, it } from 'vitest'
import { $uStore } from '@/store'
import { getTaskidByindex, getTaskUpdate, getTotaltime, menuOf, openedIn } from './board'
import { getGroupData, receiverOption, tabName } from './managers'
import { demandOf, editedRecord, getLockdata, getMultiArr, getMultiFlag, setMultiArr } from './publish'
import { COLOR, getFlag, getStatus, getTaskrole, getTime, getTitle, TIME, type Task } from './record'

const ME = 'usr1'
const task = (fields: Partial<Task> = {}): Task => ({ id: 1, ...fields })
const own = { taskself: 1 }
const mine = { publisher: ME }

beforeEach(() => $uStore('vuex_user', { userInfo: { uniquecode: ME } }))

it.each([
  [{}, {}, 0, '查看'],
  [mine, undefined, 1, '查看'],
  [{ ...own, ...mine }, {}, 2, '上传'],
  [own, {}, 3, '上传'],
  [own, mine, 11, '检查'],
  [{}, { ...own, ...mine }, 12, '检查'],
])('%j under %j is role %i', (R, P, role, flag) => {
  expect(getTaskrole(task(R), P && task(P))).toBe(role)
  expect(getFlag(task(R), P && task(P))?.text).toBe(flag)
})

it.each([
  [{ status: 2 }, ''],
  [{ status: 5 }, '已终止'],
  [{ status: 2, delete_time: 9 }, '已删除'],
  [{ status: '1', confirmtime: 9 }, '继续提交'],
  [{ status: 1, confirmtime: 9, ...mine }, '已分配'],
  [{ status: 8, confirmtime: 9 }, '未提交'],
])('an assignment %j reads "%s"', (R, text) => expect(getStatus(task(R), task()).text).toBe(text))

it('times count down to the end, which an assignment takes from its task', () => {
  const P = task({ starttime: 100, endtime: 7600 })
  const texts = [100, 7600, 7601].map((now) => getTime(task(), P, now).text)
  expect(texts).toEqual(['剩余:0天2时5分', '剩余:0天0时0分', '超时:0天0时0分'])
  expect(getTime(task({ status: 3, finishtime: 400 }), P, 9000).text).toBe('用时:0天0时5分')
  expect(getTime(task({ status: 3 }), P, 9000).text).toBe('')
  expect([400, 7660].map((finishtime) => getTime(task({ status: 2, finishtime }), P, 9000))).toMatchObject([
    { text: '用时:0天0时5分', color: COLOR.green, code: TIME.overdue },
    { text: '超时:0天0时1分', color: COLOR.red },
  ])
  expect([100, 7600, 7660].map((now) => getTotaltime(P, now))).toEqual(['2时5分', '', '1分'])
})

it('a stopped record has no flag among finished tasks; an orphan is marked once', () => {
  expect(getFlag(task({ status: 5 }), task(), true)).toBeUndefined()
  expect(getTitle(task({ title: '征订', ...own, delete_time: 9 }))).toBe('征订(已删除)')
})

it.each([
  [{ ...mine, status: 0 }, undefined, false, '删除'],
  [{ ...mine, status: 1 }, undefined, false, '完成,终止,修改'],
  [{ ...mine, status: 3 }, undefined, true, ''],
  [{ ...mine, status: 5 }, undefined, true, '删除'],
  [{ ...mine, ...own, taskmore: 2, dstatus: 1 }, {}, false, '完成,终止,修改'],
  [{ ...mine, ...own, taskmore: 2, dstatus: 3 }, {}, false, ''],
  [{ ...mine, ...own, taskmore: 2, dstatus: 1 }, undefined, false, '删除'],
  [own, {}, false, ''],
])('the menu of %j under %j', (R, P, isFinishedTab, menu) =>
  expect(menuOf(task(R), P && task(P), isFinishedTab).join()).toBe(menu),
)

it('a refresh replaces the rows that came, drops those that did not, and leaves the others', () => {
  const assignment = { id: 10, pid: 9, children: [{ id: 11, pid: 10 }] }
  const rows = [assignment, task({ id: 9, children: [{ id: 10, pid: 9 }] }), task({ id: 2 })]
  const ids = getTaskidByindex(rows, 0)
  expect(ids).toBe('9,10,11')
  expect(getTaskUpdate(rows, [{ id: 9, title: '新' }, { id: 77 }], ids)).toEqual([
    { id: 9, title: '新' },
    { id: 2 },
  ])
  expect(getTaskUpdate(rows.slice(1), [assignment], '9')).toEqual([assignment, { id: 2 }])
})

it('receivers are told apart by their names, however long their project is called', () => {
  const name = '第一学期校园文化建设与特色课程'
  const options = ['周志明', '林晓琳'].map((memname, id) => receiverOption({ id, name, memname }))
  expect(options.map(({ text }) => tabName(text))).toEqual(['周志明(第一学期校园…', '林晓琳(第一学期校园…'])
})

it('managers are grouped by project, numbers first, and found by name or phone', () => {
  const managers = [
    { id: 1, name: '教学', memname: '周' },
    { id: 2, mobile: '139' },
    { id: 3, name: '7' },
  ]
  expect(getGroupData(managers, '').map(({ key }) => key)).toEqual(['7', '教学', ''])
  expect(getGroupData(managers, '39')).toEqual([{ key: '', childs: [managers[1]] }])
})

const receivers = [
  { value: 1, text: '甲' },
  { value: 2, text: '乙' },
]
const may = (start = '', end = '') => ({
  ...demandOf(),
  starttime: start && `2026-05-${start}`,
  endtime: end && `2026-05-${end}`,
})

it("without overall times a task spans its receivers'", () => {
  const rows = setMultiArr([may(), may('01 08:00', '02 08:00'), may('01 10:00', '03 18:00')], receivers, true)
  expect(rows[0]).toEqual([0, '', '', '2026-05-01 08:00:00', '2026-05-03 18:00:00', ''])
})

it.each([
  [[may()], '开始或结束时间不能为空'],
  [[may('01 08:00', '01 08:00')], '开始时间要小于结束时间'],
  [[may('01 08:00', '02 08:00'), may('', '02 09:00')], '甲时间设置有误'],
  [[may('01 08:00', '02 08:00'), may('', '02 08:00'), may('02 08:00')], '乙时间设置有误'],
])('wrong times are named: %#', (demands, message) =>
  expect(setMultiArr(demands, receivers, true)).toBe(message),
)

it("with one requirement for all, receivers' hidden demands are neither checked nor sent", () => {
  const rows = setMultiArr(
    [{ ...may('01 08:00', '02 08:00'), insist: '要求' }, may('', '09 09:00')],
    receivers,
    false,
  )
  expect(rows.slice(1)).toEqual([
    [1, '甲', '要求'],
    [2, '乙', '要求'],
  ])
})

it('a loaded task knows whether its receivers differ, and who has started', () => {
  const loaded = (child: Partial<Task>) =>
    task({ insist: '同', pushing: 1, children: [task({ tasker: 4, ...child })] })
  const children = [{ insist: '同' }, { insist: '异' }, { downattach: '/a.pdf,a' }]
  expect(children.map((child) => getMultiFlag(getMultiArr(loaded(child))))).toEqual([false, true, true])
  expect([0, 2].map((status) => getLockdata(loaded({ status })))).toEqual(['', '4'])
})

it('edits what was passed on to everybody, or else what was received', () => {
  const received = { insist: '交计划', starttime: 100, endtime: 900 }
  const edited = (...texts: string[]) => {
    const children = texts.map((insist, at) => ({ id: 3 + at, title: '八年级计划', insist }))
    const assignment = { id: 2, pid: 1, children }
    const rows = [task({ ...received, children: [assignment] }), { ...assignment, ...received }]
    // The second row is what remains when the task is deleted.
    const [record, left] = rows.map((row) => editedRecord(openedIn([row], '2')!))
    expect(left).toMatchObject({ insist: record.insist, title: record.title })
    return record
  }
  expect(edited()).toMatchObject({ id: 2, ...received })
  expect(edited('按新表格', '按新表格')).toMatchObject({ id: 2, ...received, insist: '按新表格' })
  expect(edited('按新表格', '按旧表格')).toMatchObject({ id: 2, ...received, title: '八年级计划' })
})
