import { expect, test } from 'vitest'
import { seedSchool } from '../../../service/school.ts'
import { bureauOffice, offeredTo, workbenchCatalogue, type Viewer } from './catalogue'

/** The people for whom the tiles are checked. */
const AUDIENCES = [
  ['teach', '工作日志 班校通知 任务分配 薪资查询 报名服务 签到打卡 今日课堂 专题训练 课程安排'],
  ['teach parent', '班级管理 来访登记 家校信箱 本校资源 共享资源 个人空间 优质课堂 推荐试卷 成绩查询'],
  ['teach stu', '报修服务'],
]

/** The names of the tiles, for each section. */
function namesFor(viewer: Partial<Viewer>): string[] {
  const sections = offeredTo({ userInfo: { uniquecode: 'usr1' }, hasable: false, ...viewer })
  return sections.map(({ has, functionList }) => {
    const names = functionList.filter((entry) => entry.has).map(({ name }) => name)
    expect(has).toBe(names.length > 0)
    return names.join(' ')
  })
}

const { members } = seedSchool()

test.each([
  ...['teacher', 'office', 'leader', 'gate', 'admin'].map((nick) => [nick, 'teach']),
  ['student', 'stu'],
  ['parent', 'parent'],
])('%s finds what the role may use', (nick, role) => {
  const member = members.find((one) => one.nick === nick)!
  const nodes = JSON.parse(JSON.stringify(member.nodes))
  const found = namesFor({ role, nodes, userInfo: { uniquecode: member.uniquecode } })
    .join(' ')
    .split(' ')
  for (const [roles, names] of AUDIENCES)
    for (const name of names.split(' '))
      expect([name, found.includes(name)]).toEqual([name, roles.includes(role)])
})

test('who is not signed in may announce a visit, except a pupil', () => {
  const offered = (role: string) => namesFor({ role, userInfo: {} }).join(' ')
  expect(offered('teach')).toContain('来访登记')
  expect(offered('teach')).not.toMatch(/工作日志|成绩查询/)
  expect(offered('parent')).toContain('来访登记')
  expect(offered('stu')).not.toContain('来访登记')
})

test('permissions decide on work logs for a teacher who has any', () => {
  const logs = (role: string, ...nodes: string[]) =>
    namesFor({ role, nodes: nodes as unknown as Viewer['nodes'] })[0].includes('工作日志')
  expect(logs('teach')).toBe(true)
  expect(logs('teach', 'electronic.job/add')).toBe(true)
  expect(logs('teach', 'electronic.job/index', 'electronic.task/add')).toBe(false)
  expect(logs('parent', 'electronic.job/add')).toBe(false)
})

test('other editions have the school list too, and never what is only planned', () => {
  const [office] = namesFor({ role: 'teach', hasable: true })
  expect(office).toContain('校务清单')
  expect(office).not.toMatch(/公务清单|毕业档案|用章审批|督导评价/)
})

test('a list that is made for one person leaves the catalogue as it is', () => {
  const before = structuredClone(workbenchCatalogue)
  for (const section of offeredTo({ role: 'stu', userInfo: {}, hasable: true })) {
    section.edit = true
    for (const entry of section.functionList) entry.show = false
  }
  expect(workbenchCatalogue).toEqual(before)
  expect(bureauOffice.map(({ name }) => name).join(' ')).toBe('工作日志 任务分配 报修服务 来访登记 签到打卡')
})
