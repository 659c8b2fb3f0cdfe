/*
 * Checks what the chooser hands to the action sheet and what it reports back, with
 * feedback.actionSheet replaced by a spy. A helper mounts the component over three rows, one of
 * them nameless, and logs its events. Opening is asynchronous, so the tests wait until the outcome
 * shows. The record conversion is tested by itself at the end.
 */
import { describe, expect, it, vi } from 'vitest'
import { feedback } from '@/runtime/feedback'
import { show } from '../testing'
import { asRecords } from './items'
import QorActionSheet from './qor-action-sheet.vue'

const classes = [{ classname: '一班' }, { classname: '' }, { classname: '二班' }]

function chooser(props: Record<string, unknown>) {
  // One log for all events, so that their order can be compared too.
  const told: [string, unknown][] = []
  const listen = (name: string) => (value: unknown) => void told.push([name, value])
  const sheet = show(QorActionSheet, {
    range: classes,
    rangeKey: 'classname',
    onInput: listen('input'),
    'onUpdate:modelValue': listen('update'),
    onChange: listen('change'),
    onCancel: listen('cancel'),
    ...props,
  })
  return { ...sheet, told }
}

describe('choice', () => {
  it('gives the position in the range, where a nameless row counts too', async () => {
    const open = vi.spyOn(feedback, 'actionSheet').mockResolvedValue({ errMsg: 'ok', tapIndex: 1 })
    const { host, find, told } = chooser({ modelValue: '0' })
    expect(host.textContent).toBe('一班')
    find('.chooser').click()
    await vi.waitFor(() => expect(host.textContent).toBe('二班'))
    // The nameless row at position 1 isn't offered, so tap 1 means the second option, which lies
    // at position 2 of the range.
    expect(open).toHaveBeenCalledWith({ itemList: ['一班', '二班'] })
    const choice = { errMsg: 'ok', tapIndex: 2, item: '二班' }
    expect(told).toEqual([
      ['input', 2],
      ['update', 2],
      ['change', choice],
    ])
  })

  it('offers the range as it is at opening, texts among records', async () => {
    const open = vi.spyOn(feedback, 'actionSheet').mockRejectedValue({ errMsg: 'cancel' })
    const { host, find, told, set } = chooser({ modelValue: 1 })
    await set({ range: ['语文', { classname: '数学' }] })
    expect(host.textContent).toBe('数学')
    find('.chooser').click()
    await vi.waitFor(() => expect(told).toEqual([['cancel', { errMsg: 'cancel' }]]))
    expect(open).toHaveBeenCalledWith({ itemList: ['语文', '数学'] })
    expect(host.textContent).toBe('数学')
  })

  it.each([{ disabled: true }, { range: null }, { range: [{ classname: '' }, null] }])(
    'opens nothing with %o',
    (props) => {
      const open = vi.spyOn(feedback, 'actionSheet')
      const click = vi.fn()
      chooser({ ...props, onClick: click })
        .find('.chooser')
        .click()
      // The page still gets its click, even when there is nothing to open.
      expect(click).toHaveBeenCalledOnce()
      expect(open).not.toHaveBeenCalled()
    },
  )
})

// Only a text gets a `value`, its position before the empty ones are dropped. A record stays as it
// is.
it('makes records of texts', () => {
  expect(asRecords(['语文', '', { text: '数学' }, { text: '' }], 'text')).toEqual([
    { value: 0, text: '语文' },
    { text: '数学' },
  ])
})
