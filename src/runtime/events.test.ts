// @vitest-environment node
import { describe, expect, it, vi } from 'vitest'
import { EventBus } from './events'

describe('event bus', () => {
  it('hands every value to every listener, in the order they came', () => {
    const bus = new EventBus()
    const heard: unknown[] = []
    bus.on('news', (a, b) => heard.push(['first', a, b]))
    bus.on('news', (a) => heard.push(['second', a]))
    bus.on('other', () => heard.push('wrong'))
    bus.emit('news', 1, { two: 2 })
    expect(heard).toEqual([
      ['first', 1, { two: 2 }],
      ['second', 1],
    ])
  })

  it('ends one listening without touching the same function registered twice', () => {
    const bus = new EventBus()
    const fn = vi.fn()
    const end = bus.on('news', fn)
    bus.on('news', fn)
    end()
    end()
    bus.emit('news')
    expect(fn).toHaveBeenCalledTimes(1)
    bus.off('news', fn)
    bus.emit('news')
    expect(fn).toHaveBeenCalledTimes(1)
  })

  it('runs a once-listener once, also when it emits the same event itself', () => {
    const bus = new EventBus()
    const fn = vi.fn(() => bus.emit('news'))
    bus.once('news', fn)
    bus.emit('news')
    expect(fn).toHaveBeenCalledTimes(1)
  })

  it('keeps silent for a listener that another one ended during the same event', () => {
    const bus = new EventBus()
    const late = vi.fn()
    bus.on('news', () => bus.off('news', late))
    bus.on('news', late)
    bus.emit('news')
    expect(late).not.toHaveBeenCalled()
  })

  it('tells the others when one listener throws', () => {
    const complaint = vi.spyOn(console, 'error').mockImplementation(() => {})
    const bus = new EventBus()
    const next = vi.fn()
    bus.on('news', () => {
      throw new Error('broken')
    })
    bus.on('news', next)
    bus.emit('news')
    expect(next).toHaveBeenCalled()
    expect(complaint).toHaveBeenCalled()
  })
})
