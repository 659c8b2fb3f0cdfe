/*
 * Tests `late` with a part whose first fetch fails and whose second is slow.
 */
import { expect, test } from 'vitest'
import { late } from './late'

test('calls keep their order while the part is fetched, and a failed fetch is tried again', async () => {
  const said: string[] = []
  const part = {
    open: async () => said.push('open'),
    close: async () => said.push('close'),
  }
  // If `close` made a fetch of its own, it would get the third, which is faster than the second,
  // and would run before `open`.
  const fetches = [
    () => Promise.reject(new Error('offline')),
    () => new Promise<typeof part>((resolve) => setTimeout(() => resolve(part))),
    async () => part,
  ]
  const { open, close } = late(() => fetches.shift()!() as Promise<typeof part>)
  await expect(open()).rejects.toMatchObject({ errMsg: expect.stringContaining('open:fail') })
  await Promise.all([open(), close()])
  expect(said).toEqual(['open', 'close'])
})
