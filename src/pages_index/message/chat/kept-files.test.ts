import { expect, test, vi } from 'vitest'
import { getServerUnixTime } from '@/lib/time'
import { files } from '@/runtime/files'
import { toItem } from './item'
import { keepFile, keptFiles } from './kept-files'

test('photos that were chosen together stay in their order, whichever is copied first', async () => {
  vi.spyOn(files, 'copy').mockImplementation(async (_from, path) => ({ path }) as never)
  vi.spyOn(files, 'localUrl').mockImplementation((path) => path)
  const timestamp = getServerUnixTime()
  const photos = ['c', 'a', 'b'].map((uuid) => {
    const path = `/photos/${uuid}.png`
    return { ...toItem({ uuid, send: 'usr1', msg: 2, content: `img[${path}]`, timestamp }, 'cls1'), path }
  })
  for (const place of [2, 0, 1]) await keepFile(photos[place], place)
  expect((await keptFiles('usr1', 'cls1')).map(({ uuid }) => uuid)).toEqual(['c', 'a', 'b'])
})
