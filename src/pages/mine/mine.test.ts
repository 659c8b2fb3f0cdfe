import { expect, test } from 'vitest'
import { boxesFor, displayName } from './mine'

const shown = (role: string, port: string) =>
  boxesFor(role, port).map(({ title, shortcuts }) => [title, ...shortcuts.map(({ name }) => name)].join())

test('everybody finds the shortcuts that their role and portal may use', () => {
  const forAll = '我的服务,客服中心,帮助中心,设置'
  const forStaff = '我的服务,客服中心,帮助中心,文件管理,设置'
  const health = '我的健康,Orlin运动'
  expect(shown('teach', 'school')).toEqual([forStaff, '我的工具,教学辅助,文件投送,倒计日', health])
  expect(shown('teach', 'bureau')).toEqual([forStaff, health])
  expect(shown('parent', 'school')).toEqual([forAll, health])
  expect(shown('stu', 'school')).toEqual([forAll, health])
})

test.each([
  ['20', '门卫', '田建国', '门卫田建国'],
  [20, '门卫', '田建国', '门卫田建国'],
  ['20', '门卫', '门卫田建国', '门卫田建国'],
  ['2,20', '门卫', '田建国', '田建国'],
  ['1', '校长', '沈静怡', '沈静怡'],
  ['19', undefined, '田建国', '田建国'],
])('role_id %j, "%s" %s is shown as %s', (role_id, role_name, name, text) => {
  expect(displayName({ role_id: role_id as string, role_name, name })).toBe(text)
})
