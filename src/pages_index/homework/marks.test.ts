import { expect, it, vi } from 'vitest'
import { deferred } from '@/common/page.fixture'
import { dropCopies, entryOf, MARKING, renew, setcheckes, takeStored, type Entry } from './marks'
import { MarksQueue, type Carrier } from './marks-queue'
import { getAnnexList } from './record'

const OLD = { url: '/a.jpg', check: '/old-1.png', result: '/old-2.png' }
const student = () =>
  entryOf(
    getAnnexList({ id: 1, annexlist: '/a.jpg|/a.mp4', annexlist1: '/b.jpg', checkes: JSON.stringify([OLD]) }),
  )

const drawing = (name: string) => new File([], name)

function draw(entry: Entry, index: number, name: string) {
  Object.assign(entry.imageData[index], { data: { data: name }, path: drawing(name) })
  entry.success = MARKING.pending
}

function setUp() {
  const entry = student()
  const carrier = {
    stored: vi.fn<Carrier['stored']>(async () => entry.checkes),
    merge: vi.fn<Carrier['merge']>(async ({ path, beneath }) => {
      const name = (beneath ? `${beneath}+` : '') + (path instanceof File ? path.name : path)
      return { layer: drawing(name), merged: drawing(`merged-${name}`), deg: 90 }
    }),
    upload: vi.fn<Carrier['upload']>(async (file) => `/${file instanceof File && file.name}`),
    send: vi.fn<Carrier['send']>(async () => ({ status: 200 })),
    keep: vi.fn<Carrier['keep']>(async () => {}),
    forget: vi.fn(),
    onSaved: vi.fn(),
  }
  return { carrier, queue: new MarksQueue(carrier), entry }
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
    ['/a.jpg', expect.any(File)],
    ['/c.jpg', undefined],
  ])
  renew(entry, getAnnexList({ id: 1, status: 1, annexlist: '/a.jpg' }))
  expect(entry.current).toBe(0)
})

it('photos leave the memory when they are out of sight, but not before their strokes are stored', () => {
  const [near, marked, seen] = [student(), student(), student()]
  const photos = [near, marked, seen].map(({ imageData }) => imageData[0])
  for (const photo of photos) photo.copy = Promise.resolve(drawing('photo'))
  draw(marked, 0, 'x')
  dropCopies([near, marked, seen], near.imageData)
  expect(photos.map(({ copy }) => copy !== undefined)).toEqual([true, true, false])
})

it("strokes that are stored are shown with a colleague's", () => {
  const entry = student()
  Object.assign(entry.imageData[0], { data: { data: 'x' }, check: '/m1', result: '/m2' })
  entry.checkes = JSON.stringify([{ url: '/a.jpg', check: '/m1', result: '/m2' }])
  const checkes = JSON.stringify([{ url: '/a.jpg', check: '/c1', result: '/c2' }])
  renew(entry, getAnnexList({ id: 1, annexlist: '/a.jpg', checkes }))
  expect(entry.imageData).toMatchObject([{ data: '', dataurl: '/c1' }])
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

it("a colleague's strokes on the same pictures stay under one's own", async () => {
  const { carrier, queue, entry } = setUp()
  const colleagues = [
    { url: '/a.jpg', check: '/c1', result: '/c2' },
    { url: '/b.jpg', check: '/c3', result: '/c4' },
  ]
  carrier.stored.mockResolvedValue(JSON.stringify(colleagues))
  const save = async (path: string) => {
    draw(entry, 0, path)
    queue.imageAddQueue(entry)
    await queue.idle()
    return JSON.parse(carrier.send.mock.lastCall?.[1] ?? '')
  }
  const own = { url: '/a.jpg', check: '//c1+x', result: '/merged-/c1+x' }
  expect(await save('x')).toEqual([own, colleagues[1]])

  // Further strokes don't include the colleague's either.
  carrier.stored.mockImplementation(async () => entry.checkes)
  expect((await save('y'))[0].check).toBe('//c1+y')
})

it("what a colleague has saved over one's own marks isn't replaced by them", () => {
  const entry = student()
  const mine = JSON.stringify([{ url: '/a.jpg', check: '/m1', result: '/m2' }])
  const both = [{ url: '/a.jpg', check: '/c1', result: '/c2' }]
  const [picture] = entry.imageData
  Object.assign(picture, { data: { data: 'x' }, check: '/m1', result: '/m2' })
  entry.checkes = mine
  takeStored(entry, JSON.stringify(both))
  expect([setcheckes(entry), picture.path]).toEqual([both, undefined])

  // The picture was uploaded, but its marks were never saved, so no stored picture contains them.
  Object.assign(picture, { check: '/m3', result: '/m4' })
  takeStored(entry, JSON.stringify([{ url: '/a.jpg', check: '/c5', result: '/c6' }]))
  expect([picture.path, picture.beneath]).toEqual(['/m3', '/c5'])
})
