// @vitest-environment node
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { clock } from '../clock'
import { FolderLoader } from './preload'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function loader(load: (route: string) => Promise<unknown>) {
  const state = { busy: false }
  const folders = new FolderLoader({
    clock,
    routesOf: (folder) => [`${folder}/a`, `${folder}/b`],
    load,
    isBusy: () => state.busy,
  })
  return { folders, state }
}

it('leaves the first screen alone, then loads one page after another, each folder once', async () => {
  const load = vi.fn(async (_route: string) => {})
  const { folders, state } = loader(load)
  folders.want(['work'])
  folders.want(['work', 'mine'])
  await vi.advanceTimersByTimeAsync(2900)
  expect(load).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(160)
  expect(load).toHaveBeenCalledTimes(1)
  state.busy = true
  await vi.advanceTimersByTimeAsync(5000)
  expect(load).toHaveBeenCalledTimes(1)
  state.busy = false
  await vi.advanceTimersByTimeAsync(5000)
  folders.want(['work'])
  await vi.advanceTimersByTimeAsync(5000)
  expect(load.mock.calls.flat()).toEqual(['work/a', 'work/b', 'mine/a', 'mine/b'])
})

it('stops on a bad network and tries again when a page asks anew', async () => {
  const load = vi.fn(async (_route: string) => {}).mockRejectedValueOnce(new Error('offline'))
  const { folders } = loader(load)
  folders.want(['work', 'mine'])
  await vi.advanceTimersByTimeAsync(10000)
  expect(load).toHaveBeenCalledTimes(1)
  folders.want(['mine'])
  await vi.advanceTimersByTimeAsync(10000)
  expect(load.mock.calls.flat()).toEqual(['work/a', 'mine/a', 'mine/b'])
})
