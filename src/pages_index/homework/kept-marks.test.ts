import { beforeEach, expect, it, vi } from 'vitest'
import { forgetTyped, typedFolder } from '@/common/forms/typed-items'
import { files } from '@/runtime/files'
import { $uStore } from '@/store'
import { forgetMarks, keepMarks, keptMarks } from './kept-marks'
import { entryOf, type Entry } from './marks'
import { MarksQueue, type Carrier } from './marks-queue'
import { getAnnexList } from './record'

const OLD = { url: '/a.jpg', check: '/old-1.png', result: '/old-2.png' }
const COLLEAGUES = { url: '/a.jpg', check: '/c1', result: '/c2' }
const workWith = (...checkes: object[]) =>
  getAnnexList({ id: 1, annexlist: '/a.jpg|/b.jpg', checkes: JSON.stringify(checkes) })

const signIn = (uniquecode: string) => $uStore('vuex_user', { userInfo: { uniquecode } })
const listed = (member = 'usr1') => files.list(typedFolder(member))

/** Draws on the first picture, and erases the second one. */
function marked(...checkes: object[]): Entry {
  const entry = entryOf(workWith(...checkes))
  Object.assign(entry.imageData[0], {
    data: { data: 'x' },
    path: new Blob(['strokes'], { type: 'image/png' }),
  })
  entry.imageData[1].data = []
  return entry
}

/** Afterwards, no queue works on the files any more. */
async function restart() {
  await vi.waitUntil(() => listed().length)
  for (const { path } of listed()) await files.move(path, path.replace('-', '-0'))
}

function queueFor(work = workWith(), send: Carrier['send'] = async () => ({ status: 200 })) {
  const carrier = {
    stored: async () => work.checkes,
    merge: vi.fn<Carrier['merge']>(async () => ({ layer: new Blob(), merged: new Blob(), deg: 0 })),
    upload: async (_file: Blob, { filename }: { filename: string }) => `/${filename}`,
    send: vi.fn(send),
    keep: keepMarks,
    forget: forgetMarks,
    onSaved: vi.fn(),
  }
  return { carrier, queue: new MarksQueue(carrier) }
}

beforeEach(async () => {
  signIn('usr1')
  await files.ready()
  for (const { path } of listed()) await files.remove(path)
})

it("marks from before a restart are laid over a colleague's, and then leave the phone", async () => {
  const others = { url: '/b.jpg', check: '/c3', result: '/c4' }
  void keepMarks(marked(OLD))
  await restart()
  const work = workWith(COLLEAGUES, others)
  const [entry] = await keptMarks([work])
  const { carrier, queue } = queueFor(work)
  queue.imageAddQueue(entry)
  await queue.idle()
  const [[{ beneath }]] = carrier.merge.mock.calls
  expect(beneath).toBe('/c1')
  expect(JSON.parse(carrier.send.mock.calls[0][1]!)).toEqual([
    { url: '/a.jpg', check: '/a-1', result: '/a-2' },
    others,
  ])
  await vi.waitUntil(() => !listed().length)
})

it('marks that were saved just before the end are not offered again', async () => {
  const { carrier, queue } = queueFor(workWith(OLD), async () => Promise.reject('no reply'))
  queue.imageAddQueue(marked(OLD))
  await queue.idle()
  await restart()
  const saved = JSON.parse(carrier.send.mock.calls[0][1]!)
  expect(await keptMarks([workWith(OLD)])).toHaveLength(1)
  expect(await keptMarks([workWith(...saved)])).toEqual([])
  await vi.waitUntil(() => !listed().length)
})

it('marks wait for the same teacher, until that one signs out', async () => {
  void keepMarks(marked())
  expect(await keptMarks([workWith()])).toEqual([])
  await restart()
  signIn('usr2')
  expect(await keptMarks([workWith()])).toEqual([])
  signIn('usr1')
  expect(await keptMarks([workWith()])).toHaveLength(1)

  void keepMarks(marked())
  forgetTyped('usr1')
  signIn('usr2')
  // Copies are made in turn, so the first teacher's would be there by then.
  void keepMarks(marked())
  await vi.waitUntil(() => listed('usr2').length)
  expect(listed()).toEqual([])
})

it('a full storage keeps nothing, but the marks are saved all the same', async () => {
  const write = vi.spyOn(files, 'write').mockRejectedValue({ errMsg: 'write:fail the storage is full' })
  const { carrier, queue } = queueFor()
  queue.imageAddQueue(marked())
  await queue.idle()
  await vi.waitUntil(() => write.mock.calls.length === 2)
  write.mockRestore()
  expect([carrier.onSaved.mock.calls.length, queue.hasUnsent, listed()]).toEqual([1, false, []])
})
