import { expect, it, vi } from 'vitest'
import { deferred } from '@/common/page.fixture'
import { entryOf, MARKING, renew, setcheckes, type Entry } from './marks'
import { MarksQueue, type Carrier } from './marks-queue'
import { getAnnexList } from './record'

const OLD = { url: '/a.jpg', check: '/old-1.png', result: '/old-2.png' }
const student = () =>
  entryOf(
    getAnnexList({ id: 1, annexlist: '/a.jpg|/a.mp4', annexlist1: '/b.jpg', checkes: JSON.stringify([OLD]) }),
  )

function draw(entry: Entry, index: number, path: string) {
  Object.assign(entry.imageData[index], { data: { data: path }, path })
  entry.success = MARKING.pending
}

function setUp() {
  const carrier = {
    merge: vi.fn<Carrier['merge']>(async (_picture, layer) => ({ path: `merged-${layer}`, deg: 90 })),
    upload: vi.fn<Carrier['upload']>(async (path) => `/${path}`),
    send: vi.fn<Carrier['send']>(async () => ({ status: 200 })),
    onSaved: vi.fn(),
  }
  return { carrier, queue: new MarksQueue(carrier), entry: student() }
}

it('marks that wait for their upload keep the stored entry; cleared ones lose it', () => {
  const entry = student()
  draw(entry, 0, 'x')
  draw(entry, 1, 'y')
  expect(setcheckes(entry)).toEqual([OLD, { url: '/b.jpg' }])
  entry.imageData[0].data = []
  expect(setcheckes(entry)).toEqual([{ url: '/b.jpg' }])
})

it('a photo that the student has changed comes without marks; strokes on the others stay', () => {
  const entry = student()
  draw(entry, 0, 'x')
  draw(entry, 1, 'y')
  entry.current = 1
  renew(entry, getAnnexList({ id: 1, status: 3, annexlist: '/a.jpg', annexlist1: '/c.jpg' }))
  expect(entry.imageData.map(({ url, path }) => [url, path])).toEqual([
    ['/a.jpg', 'x'],
    ['/c.jpg', undefined],
  ])
  renew(entry, getAnnexList({ id: 1, status: 1, annexlist: '/a.jpg' }))
  expect(entry.current).toBe(0)
})

it('a picture that changes during its upload is sent once, with the later strokes', async () => {
  const { carrier, queue, entry } = setUp()
  draw(entry, 1, 'first')
  carrier.upload.mockImplementationOnce(
    async () => (draw(entry, 1, 'second'), queue.imageAddQueue(entry), '/first'),
  )
  queue.imageAddQueue(entry)
  await queue.idle()
  expect(carrier.send.mock.calls.map(([, checkes]) => JSON.parse(checkes!))).toEqual([
    [OLD, { url: '/b.jpg', check: '/second', result: '/merged-second' }],
  ])
  expect(carrier.upload.mock.calls.slice(-2).map(([, fields]) => fields)).toEqual([
    { filename: 'b-1' },
    { filename: 'b-2', deg: 90 },
  ])
  expect(entry.success).toBe(MARKING.recorded)
})

it.each(['upload', 'send'] as const)(
  "after a failed %s the student stays pending, and goes with the next one's save",
  async (step) => {
    const { carrier, queue, entry } = setUp()
    carrier[step].mockRejectedValueOnce('offline')
    draw(entry, 0, 'x')
    queue.imageAddQueue(entry)
    await queue.idle()
    expect([entry.success, queue.hasUnsent, carrier.onSaved.mock.calls.length]).toEqual([
      MARKING.pending,
      true,
      0,
    ])

    queue.imageAddQueue(student())
    await queue.idle()
    expect([entry.success, queue.hasUnsent, carrier.onSaved.mock.calls.length]).toEqual([
      MARKING.recorded,
      false,
      1,
    ])
    expect(entry.checkes).toContain('/merged-x')
  },
)

it('a slow grading with unfinished marks is followed by the finished ones', async () => {
  const { carrier, queue, entry } = setUp()
  const grading = deferred<{ status: number }>()
  draw(entry, 1, 'x')
  void queue.withMarks(entry, () => grading.promise)
  queue.imageAddQueue(entry)
  await vi.waitFor(() => expect(entry.imageData[1].result).toBeDefined())
  expect(carrier.send).not.toHaveBeenCalled()
  grading.resolve({ status: 200 })
  await queue.idle()
  expect(entry.checkes).toContain('/merged-x')
})
