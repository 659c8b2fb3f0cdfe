// @vitest-environment node
import { expect, it } from 'vitest'
import { useService } from '../core/testing.ts'

const demo = useService()
const FAULT = { type: 0, location: '实验楼201', content: '<p>插座没电</p>' }
/**
 * `value` is the position of the tab, not a status: the tab for status 3 has value 2.
 */
const TABS = ['0,1', '2', '3', '4'].map((status, value) => ({ value, status }))

const post = (account: string, name: string, fields: object) =>
  demo.as(account).post(`/Logistic.Repair/${name}`, fields)
/**
 * `params` comes last, so a test can override `flag` or `tabs`.
 */
const list = async (account: string, params = {}) =>
  (await demo.as(account).get('/Logistic.Repair/index', { flag: 'look', tabs: TABS, ...params })).data
/**
 * Finds a report by its exact location, so a test needs a location that occurs once; an unknown
 * one throws.
 */
const idAt = (place: string) => demo.school.repair.reports.find(({ location }) => location === place)!.id

it('shows a dispatcher everything, a worker the work, and others only their own reports', async () => {
  // The three counts make 8 of the 10; the other two are rated, which no counter covers.
  expect(await list('admin')).toMatchObject({
    look: 1,
    repair: 1,
    total: 10,
    nodeal: 4,
    dealing: 2,
    dealed: 2,
  })
  // The four open reports, plus one under repair and one finished that are assigned to this
  // worker. The caretaker's orders stay hidden.
  expect(await list('office')).toMatchObject({ look: 0, repair: 1, nodeal: 4, dealing: 1, dealed: 1 })
  // Without the flag only own reports count, and this dispatcher has filed none.
  expect(await list('admin', { flag: '' })).toMatchObject({ total: 0 })
  // The ids of a dispatcher in the request change nothing: access follows the signed-in account.
  expect(await list('student', { memid: demo.member('admin').mem_id, roleid: 10 })).toMatchObject({
    look: 0,
    repair: 0,
    total: 2,
  })
  expect(await list('bureau')).toMatchObject({ total: 2, repairmem: [] })
})

it('filters by tab, type and each search field', async () => {
  const { name, mobile } = demo.member('office')
  // The worker's name, sent as `location`, and the mobile, sent as `repaier`, both find the same
  // three orders, because the view joins name and mobile in one field.
  const cases = [
    [{ status: '0,1', type: '0' }, 2],
    [{ evaluate: 4 }, 1],
    [{ location: '图书馆' }, 1],
    [{ location: name }, 3],
    [{ repaier: mobile }, 3],
    [{ mobile: demo.member('gate').mobile }, 1],
  ] as const
  for (const [params, total] of cases) expect(await list('admin', params)).toMatchObject({ total })
})

it('takes a report from filing to rating, and tells those concerned', async () => {
  const [student, admin, gate] = await Promise.all(
    ['student', 'admin', 'gate'].map((name) => demo.connect(name)),
  )
  // The status of 3 must be ignored: otherwise the step to 2 below would be refused.
  const { id } = (await post('student', 'add', { ...FAULT, status: 3 })).data
  expect(await admin!.hears('notice')).toMatchObject({ query: `msgid=${id}&act=add` })

  const order = { id, repaierid: demo.member('office').mem_id }
  expect((await post('admin', 'updateRepair', { ...order, status: 2 })).data).not.toHaveProperty('status')
  await post('office', 'updateRepair', { ...order, status: 3, info: '已合闸' })
  // The second notice, because the reporter was first told that the order had been accepted.
  expect(await student!.hears('notice', 2)).toMatchObject({
    title: '报修已完成',
    query: `msgid=${id}&act=updateRepair`,
  })
  // The message's report wins over the requested tab: it has status 3, so the answer names tab
  // value 2 and holds that row.
  expect(await list('student', { msgid: id, status: '0,1' })).toMatchObject({
    msgidstatus: 2,
    rows: [{ id, info: '已合闸' }],
  })

  // Rating without `content` must keep the original description, which `FAULT` checks here.
  expect((await post('student', 'update', { id, evaluate: 5 })).data).toMatchObject({ ...FAULT, status: 4 })
  // Four changes so far: filing, two steps by staff, and the rating. The gatekeeper is neither
  // staff nor the reporter and hears none.
  expect(await admin!.hears('server', 4)).toMatchObject({ type: 'Repair' })
  expect(await gate!.heard('server')).toEqual([])
})

it('tells a worker that the order went to somebody else', async () => {
  const [office, caretaker] = await Promise.all(['office', 'caretaker'].map((name) => demo.connect(name)))
  const { mem_id: repaierid, name } = demo.member('caretaker')
  // This order is already at status 2 with the office worker, so only the worker changes.
  await post('admin', 'updateRepair', { id: idAt('语文组办公室'), status: 2, repaierid })
  expect(await caretaker!.hears('notice')).toMatchObject({ title: '报修已指派给您' })
  // The query is empty because the former worker can no longer see the report and the message
  // opens just the list.
  expect(await office!.hears('notice')).toMatchObject({
    content: `语文组办公室的报修已转给${name}。`,
    query: '',
  })
})

it('leaves only those messages pending that still matter', async () => {
  const accounts = ['admin', 'office', 'caretaker', 'student']
  const { id } = (await post('student', 'add', FAULT)).data
  // Collects pending titles per account, for this report only. The "&" after the id keeps 1 from
  // matching 12.
  const pending = async () => {
    const lists = await Promise.all(accounts.map((account) => demo.pending(account)))
    return lists.map((rows) =>
      rows.flatMap(({ query, title }) => (query.startsWith(`msgid=${id}&`) ? title : [])),
    )
  }
  const worker = (account: string) => ({ id, repaierid: demo.member(account).mem_id })
  // The last item lists the expected titles in the order of `accounts`. The repeated steps show
  // that saving without a new status or worker neither sends nor settles anything.
  const steps: [account: string, action: string, fields: object, titles: string[][]][] = [
    ['student', 'update', { id, ...FAULT }, [['报修待处理'], [], [], []]],
    [
      'admin',
      'updateRepair',
      { ...worker('office'), status: 2 },
      [[], ['报修已指派给您'], [], ['报修已受理']],
    ],
    [
      'admin',
      'updateRepair',
      { ...worker('office'), status: 2 },
      [[], ['报修已指派给您'], [], ['报修已受理']],
    ],
    [
      'admin',
      'updateRepair',
      { ...worker('caretaker'), status: 2 },
      [[], [], ['报修已指派给您'], ['报修已受理']],
    ],
    ['caretaker', 'updateRepair', { ...worker('caretaker'), status: 3 }, [[], [], [], ['报修已完成']]],
    [
      'caretaker',
      'updateRepair',
      { ...worker('caretaker'), status: 3, info: '已换' },
      [[], [], [], ['报修已完成']],
    ],
    ['student', 'update', { id, evaluate: 5 }, [[], [], [], []]],
  ]
  // One after the other, since each step starts from the state that the previous one left.
  for (const [account, action, fields, titles] of steps) {
    await post(account, action, fields)
    expect(await pending(), `${account} ${action}`).toEqual(titles)
  }
  // Withdrawing a report must leave no pending link to it with the dispatcher.
  const seeded = idAt('图书馆阅览区')
  await post('teacher', 'delete', { ids: seeded })
  expect(JSON.stringify(await demo.pending('admin'))).not.toContain(`msgid=${seeded}`)
})

it('takes a new teacher’s report for the school of the first class, and none before', async () => {
  expect((await post('newcomer', 'add', FAULT)).msg).toBe('还没有加入学校')
  // Joining a class is what gives this member a school, so the same request now succeeds.
  demo.member('newcomer').classes.push(demo.member('teacher').classes[0]!)
  const admin = await demo.connect('admin')
  const { id } = (await post('newcomer', 'add', FAULT)).data
  expect(await admin.hears('notice')).toMatchObject({ query: `msgid=${id}&act=add` })
  expect(await list('newcomer')).toMatchObject({ rows: [{ id }] })
})

// Each row relies on the seeded status of its location: for example, "教务处" is at 3, so going back
// to 2 is refused.
it.each([
  ['student', 'update', '教学楼三层', FAULT, '只能操作自己的记录'],
  ['student', 'delete', '教学楼三层', {}, '只能操作自己的记录'],
  ['teacher', 'update', '教学楼三层', { ...FAULT, location: ' ' }, '请输入报修地点'],
  ['teacher', 'update', '语文组办公室', FAULT, '已开始维修，不可修改'],
  ['teacher', 'delete', '语文组办公室', {}, '已开始维修，不可撤销'],
  ['teacher', 'update', '语文组办公室', { evaluate: 5 }, '未修理完的不可评价'],
  ['teacher', 'update', '文印室', { evaluate: 1 }, '已经评价过了'],
  ['teacher', 'updateRepair', '教学楼三层', { status: 2 }, '不是维修人员'],
  ['office', 'updateRepair', '体育馆更衣室', { status: 2 }, '此单已由宋俊杰接取'],
  ['office', 'updateRepair', '教学楼三层', { status: 3 }, '工单状态已变化，请刷新'],
  ['admin', 'updateRepair', '教务处', { status: 2 }, '工单状态已变化，请刷新'],
  ['admin', 'updateRepair', '教学楼三层', { status: 2, repaierid: 0 }, '维修人员不存在'],
])('refuses %s an %s at %s', async (account, name, place, fields, msg) => {
  // A deep copy, because handlers change reports in place and a plain reference would always equal
  // itself.
  const before = structuredClone(demo.school.repair.reports)
  // Sends both `id` and `ids`, as deletion reads the latter. The row's fields come last, so a
  // `repaierid` of 0 replaces the valid default.
  const record = { id: idAt(place), ids: idAt(place), repaierid: demo.member('office').mem_id, ...fields }
  expect(await post(account, name, record)).toMatchObject({ status: 400, msg })
  expect(demo.school.repair.reports).toEqual(before)
})
