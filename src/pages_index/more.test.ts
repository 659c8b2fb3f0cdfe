import { expect, test } from 'vitest'
import { keptConfig } from '@/common/kept-config'
import { $uStore } from '@/store'
import { keepDepartment } from './more'

test('a new department comes first, a kept one stays in its place', () => {
  const [a, b, c, d] = ['办公室', '人事科', '计财科', '督导室'].map((name, id) => ({ id: id + 1, name }))
  $uStore('vuex_user.config', {
    config: JSON.stringify({ departList: JSON.stringify([a, b, c]), layout: 1 }),
  })
  keepDepartment(b)
  keepDepartment(d)
  expect([keptConfig('departList'), keptConfig('layout')]).toEqual([[d, a, b], 1])
})
