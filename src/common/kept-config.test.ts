import { expect, test } from 'vitest'
import { $uStore, state } from '@/store'
import { keepConfig, keptConfig } from './kept-config'

test.each([
  ['records', { top: 'usr1', config: { departList: [1] } }],
  ['JSON texts', JSON.stringify({ top: 'usr1', config: JSON.stringify({ departList: [1] }) })],
])('a screen keeps its own and leaves the others alone, whether they came as %s', (_, config) => {
  $uStore('vuex_user.config', config)
  expect(keptConfig('departList')).toEqual([1])
  keepConfig('workbench', ['a'])
  expect(state.vuex_user.config).toEqual({ top: 'usr1', config: { departList: [1], workbench: ['a'] } })
  expect(keptConfig('workbench')).toEqual(['a'])
})

test.each([[null], [''], ['{'], [[]], ['5'], [{ config: 'text' }]])('%j holds nothing yet', (config) => {
  $uStore('vuex_user.config', config)
  expect(keptConfig('workbench')).toBeUndefined()
  keepConfig('workbench', [])
  expect(state.vuex_user.config).toEqual({ config: { workbench: [] } })
})
