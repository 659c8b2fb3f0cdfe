import { reactive } from 'vue'
import { expect, it } from 'vitest'
import { keyOf, passKeys } from './keys'

it('a record that replaces another goes on as its row, and no two rows are ever the same', () => {
  const shown = reactive([{ id: 1 }, { id: 2 }, { id: 2 }, { id: 3 }])
  const [first, second, twin, third] = shown.map(keyOf)
  const fresh = [{ id: 4 }, { id: 3 }, { ...shown[1] }, shown[2], { ...shown[0] }, { id: 1 }]
  passKeys(shown, fresh)
  const [added, ...keys] = fresh.map(keyOf)
  expect(keys.slice(0, 4)).toEqual([third, second, twin, first])
  expect(new Set([added, ...keys]).size).toBe(fresh.length)
})
