// @vitest-environment node
import { reactive } from 'vue'
import { describe, expect, it, vi } from 'vitest'
import { copyOf, EventChannel } from './channel'

describe('page channel', () => {
  it('holds events in order until somebody listens, and carries several values', () => {
    const [opener, page] = EventChannel.pair()
    opener.emit('task', { id: 1 }, 'new')
    opener.emit('task', { id: 2 })
    opener.emit('other', 3)
    const heard: unknown[] = []
    page.on('task', (...values) => heard.push(values))
    // Adding the listener delivers the waiting 'task' events before `on` returns; 'other' goes on
    // waiting.
    expect(heard).toEqual([[{ id: 1 }, 'new'], [{ id: 2 }]])
    opener.emit('task', 4)
    expect(heard).toHaveLength(3)
  })

  it('gives a waiting event to a once-listener once and keeps the rest', () => {
    const [opener, page] = EventChannel.pair()
    opener.emit('row', 1)
    opener.emit('row', 2)
    const first = vi.fn()
    // Both waiting rows are released, but the first call removes the listener. Row 2 then finds
    // nobody and is put back, ready for the next listener.
    page.once('row', first)
    expect(first.mock.calls).toEqual([[1]])
    const next = vi.fn()
    page.on('row', next)
    expect(next.mock.calls).toEqual([[2]])
  })

  it('never brings an end its own events back', () => {
    const [opener, page] = EventChannel.pair()
    const own = vi.fn()
    page.on('saved', own)
    page.emit('saved', 1)
    expect(own).not.toHaveBeenCalled()
    const heard = vi.fn()
    opener.on('saved', heard)
    // The opener had no listener when the page emitted, so the event waited at the opener's end.
    expect(heard).toHaveBeenCalledWith(1)
  })

  it('hands over copies: neither side changes the record of the other', () => {
    const [opener, page] = EventChannel.pair()
    const sent = reactive({ rows: [{ name: 'a' }] })
    let got = sent
    page.on('list', (value) => (got = value))
    opener.emit('list', sent)
    // The values are copied when they are emitted, so this later change must not show in `got`.
    sent.rows[0].name = 'b'
    expect(got).toEqual({ rows: [{ name: 'a' }] })
  })

  it('still delivers what a closed page emits, and brings it nothing more', () => {
    const [opener, page] = EventChannel.pair()
    const [saved, late] = [vi.fn(), vi.fn()]
    opener.on('saved', saved)
    page.on('late', late)
    // Closing only stops this end from receiving. What it emits goes straight to the opener's end,
    // which is still open.
    page.close()
    page.emit('saved', 1)
    opener.emit('late')
    expect(saved).toHaveBeenCalledWith(1)
    expect(late).not.toHaveBeenCalled()
  })
})

it('copies records that hold themselves and lets files and dates pass', () => {
  const file = new Blob(['x'])
  const date = new Date(0)
  const source: Record<string, unknown> = { file, list: [date, null, undefined] }
  source.self = source
  const copy = copyOf(source)
  expect(copy).not.toBe(source)
  // Each copy is noted before its contents are copied, so a record that contains itself leads to
  // its own copy instead of endless recursion.
  expect(copy.self).toBe(copy)
  expect(copy.file).toBe(file)
  expect(copy.list).toEqual([date, null, undefined])
})
