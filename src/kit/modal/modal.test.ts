/*
 * Opens the dialog in each of its types, clicks in it or beside it, and checks which events it
 * sends and in which order. `open` records the events in `told` and looks for elements in the
 * whole document, inside `.layer`, not in the host of the component. An answer comes first and is
 * followed by the two events in `closed`.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { pages } from '@/runtime/pages'
import { show } from '../testing'
import { tick, type ModalContent, type ModalType } from './content'
import QorModal from './qor-modal.vue'

it('ticks rows of one title together', () => {
  const items = [{ title: '语文', flag: true }, { title: '数学' }, { title: '语文' }]
  // The third row gets its tick from the first, which has the same title and was ticked already.
  tick(items, items[1], true)
  expect(items.map(({ flag }) => flag)).toEqual([true, true, true])
  tick(items, items[2], false)
  expect(items.map(({ flag }) => flag)).toEqual([false, true, false])
})

describe('modal', () => {
  // Holds the function that the dialog registers with `pages.onClose`, so that a test can play the
  // back key.
  let goBack = () => {}
  beforeEach(() => {
    vi.spyOn(pages, 'onClose').mockImplementation((close) => {
      goBack = close
      return () => undefined
    })
  })
  // A layer left in the document would be found by the selectors of the next test.
  afterEach(() => document.body.replaceChildren())

  /** Opens a dialog and records its events. */
  async function open(type: ModalType, mData?: ModalContent, props: Record<string, unknown> = {}) {
    const told: [string, unknown?][] = []
    const listen = (name: string) => (value?: unknown) => void told.push([name, value])
    // The props of the test come last, so they can replace any of these defaults.
    const modal = show(QorModal, {
      type,
      mData,
      modelValue: true,
      onOnConfirm: listen('onConfirm'),
      onCancel: listen('cancel'),
      onInput: listen('input'),
      'onUpdate:modelValue': listen('update'),
      ...props,
    })
    await modal.set({})
    const find = (selector: string) => document.querySelector<HTMLElement>(`.layer ${selector}`)
    const mask = () => document.querySelector<HTMLElement>('.layer')
    return { modal, told, find, mask }
  }
  const closed = [
    ['input', false],
    ['update', false],
  ]

  it('answers with its buttons, and keeps other taps to itself', async () => {
    const { told, find } = await open('default', { title: '删除' }, { maskEnable: true })
    expect(find('footer')?.textContent).toMatch(/取消\s*确认/)
    // This click bubbles up to the mask, where a tap is allowed to close, but it started inside
    // the dialog and must not count.
    find('h2')?.click()
    expect(told).toEqual([])
    find('footer button')?.click()
    expect(told).toEqual([['cancel', undefined], ...closed])
  })

  it('answers a tap beside it only where that is allowed', async () => {
    const list = [{ title: '一班' }, { title: '二班' }]
    const strict = await open('select', list)
    strict.mask()?.click()
    expect(strict.told).toEqual([])
    await strict.modal.set({ maskEnable: true })
    strict.mask()?.click()
    // The list has just one answer, so the tap before `maskEnable` was set has left nothing
    // behind.
    expect(strict.told).toEqual([['cancel', list], ...closed])
  })

  it('hands over what was ticked by a tap beside it', async () => {
    const list = [{ title: '语文' }, { title: '数学', flag: true }]
    const { told, find, mask } = await open('multiSelect', list, { maskEnable: true })
    find('input')?.click()
    mask()?.click()
    // Here a tap beside the dialog confirms, while in a `select` it cancels. The rows are handed
    // over whole, with `flag` showing the choice.
    expect(told).toEqual([['onConfirm', list], ...closed])
    expect(list[0]).toMatchObject({ flag: true })
  })

  it('answers one tap once, though a notice lets taps through', async () => {
    const { told, find } = await open('notify', { content: '1. 更快' }, { maskEnable: true })
    find('footer button')?.click()
    // The tap on the button also bubbles up to the mask, and a second cancel from there would show
    // up in this list.
    expect(told).toEqual([['cancel', undefined], ...closed])
  })

  it('writes what is typed into the records given, and holds no field while closed', async () => {
    const fields = [
      { title: '姓名', content: '' },
      { title: '邮箱', type: 'email' },
    ]
    const { modal, told, find } = await open('input', { content: fields })
    // There are two rows but one field, since 'email' is not a known type and only shows its
    // label.
    expect(document.querySelectorAll('.layer input')).toHaveLength(1)
    const field = find('input') as HTMLInputElement
    field.value = '李雷'
    field.dispatchEvent(new Event('input'))
    find('footer button + button')?.click()
    expect(told[0]).toEqual(['onConfirm', fields])
    expect(fields[0].content).toBe('李雷')
    await modal.set({ modelValue: false })
    // The field may go some time after the value has changed, so this waits for it.
    await vi.waitFor(() => expect(find('input')).toBeNull())
  })

  it('closes by the back key', async () => {
    const { told } = await open('custom')
    goBack()
    expect(told).toEqual([['cancel', undefined], ...closed])
  })

  it('covers the bars unless they are to stay free', async () => {
    // The page area leaves 64 px free above and 50 below. Of those 50, `tabbarHeight` gives 20 to
    // the layer, so 30 stay free.
    vi.spyOn(Element.prototype, 'getBoundingClientRect').mockReturnValue(
      new DOMRect(0, 64, 360, innerHeight - 64 - 50),
    )
    const { mask } = await open('custom', undefined, { navCustom: true, tabbarHeight: 20 })
    expect(mask()?.style.inset).toBe('64px 0 30px')
  })
})
