import { expect, it } from 'vitest'
import { $uStore } from '@/store'
import { hasNode, hasPosition, mayAdd } from './rights'

it('a position is a whole entry of the comma list', () => {
  $uStore('vuex_user', { userInfo: { role_id: '5,10' } })
  expect([10, 1, 0, [7, 5]].map((position) => hasPosition(position))).toEqual([true, false, false, true])
  expect([hasPosition(8, { role_id: 8 }), hasPosition(5, {})]).toEqual([true, false])
})

it.each([[['Electronic.Task/add']], ['["Electronic.Task/add"]']])('permissions are read from %j', (nodes) => {
  $uStore('vuex_user.nodes', nodes)
  expect([hasNode('Electronic.Task/add'), hasNode('Task/add')]).toEqual([true, false])
  expect([mayAdd('task'), mayAdd('notice')]).toEqual([true, false])
})
