/*
 * Tests the option functions and the list's placement on plain values, then the mounted select.
 * There, `open` plays the parent by passing model updates back as props, and records events in
 * `told`. `tap` opens the list if need be and clicks an option. `news` returns the events since
 * its last call and forgets them, so the order of the expectations matters. Measuring and
 * scrolling are replaced before each select test, and the body is emptied afterwards because lists
 * are looked up in the whole document.
 */
import { nextTick } from 'vue'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { feedback } from '@/runtime/feedback'
import { pages } from '@/runtime/pages'
import { show } from '../testing'
import { chosenOf, modelOf, shownText, toOptions } from './options'
import { placeList } from './place'
import QorDataSelect from './qor-data-select.vue'

const keys = { valuekey: 'value', textkey: 'text', showkey: 'text' }

// Sorting follows the type of the values: as texts, 10 comes before 9 because 1 comes before 9.
it.each([
  ['texts compare as texts', ['9', '10'], '10,9'],
  ['numbers as numbers', [10, 9], '9,10'],
])('joins the chosen values in their order: %s', (_, values, model) =>
  expect(modelOf(toOptions(values, keys), keys)).toBe(model),
)

it('knows which options a model names, zero among them', () => {
  const options = toOptions([0, 1, 2, { value: 3, disable: true }], keys)
  const chosen = (model: unknown, multiple = false) =>
    chosenOf(options, model, multiple, keys).map(({ value }) => value)
  // 0 names an option although it counts as empty elsewhere, and the disabled 3 is not chosen.
  expect([chosen(0), chosen('0'), chosen(''), chosen(null), chosen('3')]).toEqual([[0], [0], [], [], []])
  // In multiple mode the unknown 7 is dropped and the rest is sorted. In single mode the whole
  // text 2,0 is one value, which no option has.
  expect([chosen('2,0,7', true), chosen('2,0')]).toEqual([[0, 2], []])
})

it('shows a chosen option as the page wants it', () => {
  const option = { value: 1, text: '林老师', name: '林', role: '' }
  const shown = (format: string, showkey = 'text') => shownText(option, format, { ...keys, showkey })
  expect([shown(''), shown('', 'name'), shown('{name}（{value}）'), shown('{role}')]).toEqual([
    '林老师',
    '林',
    '林（1）',
    '键名不存在',
  ])
  expect(shownText({ value: 1 }, '', keys)).toBe('未命名')
})

it('opens to the side with room, and never lower than a few rows', () => {
  // The safe area leaves out 780 - 740 = 40 px at the bottom, so below `box(100)` there are 800 -
  // 144 - 40 - 20 = 596 px, more than the 200 asked for.
  const facts = {
    windowWidth: 390,
    windowHeight: 800,
    statusBarHeight: 40,
    safeArea: { top: 40, left: 0, right: 390, bottom: 780, width: 390, height: 740 },
  }
  const box = (top: number, width = 200) => ({ left: 16, top, bottom: top + 44, width })
  expect(placeList(box(100), facts, '200')).toEqual({
    left: '16px',
    width: '200px',
    top: '149px',
    maxHeight: '200px',
  })
  expect(placeList(box(700), facts, '200')).toMatchObject({ bottom: '105px', maxHeight: '200px' })
  // Made to open downwards, the list has 800 - 744 - 40 - 20 = -4 px, so the least height of 60
  // applies.
  expect(placeList(box(700), facts, 200, 'bottom')).toMatchObject({ top: '749px', maxHeight: '60px' })
  expect(placeList(box(100), facts, '80vh')?.maxHeight).toBe('80vh')
  expect(placeList(box(100), facts, 'auto')?.maxHeight).toBeUndefined()
  // A box must be wider than 50 px to open a list, so exactly 50 gives no place.
  expect(placeList(box(100, 50), facts, '200')).toBeUndefined()
  // A pill on the right, and pills that are scrolled partly out of view.
  const pill = (left: number, width = 80) => placeList({ ...box(100, width), left }, facts, '200')
  // A pill's list counts as 160 px wide. From 220 it ends at 385 with the gap and fits into 390.
  // From 280 it doesn't, so it is placed from the right: 390 - 280 - 80 = 30.
  expect([pill(220)?.left, pill(280)?.right, pill(350)?.right]).toEqual(['220px', '30px', '5px'])
  expect([pill(-30)?.left, pill(200, 240)?.right]).toEqual(['5px', '5px'])
  // The list stays above the keyboard, even if that covers the box.
  expect(placeList(box(300), facts, '200', '', 350)).toMatchObject({ bottom: '505px', maxHeight: '200px' })
  // The keyboard leaves 450 px and the box lies below that, so the list is placed from the
  // keyboard's edge: 800 - 450 + 5 = 355.
  expect(placeList(box(600), facts, '200', '', 350)).toMatchObject({ bottom: '355px', maxHeight: '200px' })
})

describe('select', () => {
  beforeEach(() => {
    vi.spyOn(pages, 'onClose').mockReturnValue(() => undefined)
    // `placeList` gives no place for a box of 50 px or less, so elements measure 200 px wide here.
    vi.spyOn(Element.prototype, 'getBoundingClientRect').mockReturnValue(new DOMRect(16, 100, 200, 44))
    vi.spyOn(Element.prototype, 'scrollIntoView').mockReturnValue()
  })
  afterEach(() => document.body.replaceChildren())

  const letters = ['a', 'b', 'c', 'd']

  function open(props: Record<string, unknown> = {}) {
    const told: unknown[] = []
    const listen = (name: string) => (value?: { value?: unknown } | string) =>
      void told.push([name, typeof value === 'object' ? value.value : value])
    // The microtask runs after `show` has returned, so `select` is set even when an update comes
    // during mounting.
    const select = show(QorDataSelect, {
      localdata: letters,
      'onUpdate:modelValue': (modelValue: string) => queueMicrotask(() => void select.set({ modelValue })),
      onChange: listen('change'),
      onAdd: listen('add'),
      onDelete: listen('delete'),
      onClear: listen('clear'),
      ...props,
    })
    const box = select.find('[role=combobox]')
    const isOpen = () => box.getAttribute('aria-expanded') === 'true'
    // A list that was closed before may still be fading out.
    const options = () => [
      ...([...document.querySelectorAll('.list')].at(-1)?.querySelectorAll<HTMLElement>('[role=option]') ??
        []),
    ]
    const tap = async (text: string) => {
      if (!isOpen()) {
        box.click()
        await nextTick()
      }
      options()
        .find((option) => option.textContent === text)
        ?.click()
      await nextTick()
    }
    const news = () => told.splice(0)
    return { ...select, box, tap, news, options, isOpen }
  }

  it('chooses one, and takes it back at the second tap', async () => {
    const { tap, news, box, isOpen, set } = open()
    await tap('b')
    expect([box.textContent, isOpen(), news()]).toEqual(['b', false, [['change', 'b']]])
    await tap('b')
    expect([box.textContent, news()]).toEqual(['请选择', [['change', '']]])
    await set({ noclickDel: true, clear: false })
    await tap('c')
    // With `noclickDel`, the second tap on c changes nothing, so a single event is expected.
    await tap('c')
    expect([box.textContent, news()]).toEqual(['c', [['change', 'c']]])
    await set({ readonly: true })
    await tap('d')
    expect(news()).toEqual([])
  })

  it('is used by the arrow keys and Enter', async () => {
    const { box, news, isOpen } = open({ search: true })
    const press = async (keys: string[], target: Element = box) => {
      for (const key of keys) target.dispatchEvent(new KeyboardEvent('keydown', { key }))
      await nextTick()
    }
    await press(['ArrowDown'])
    expect(isOpen()).toBe(true)
    // The first ArrowDown only opened the list. Three more reach c, and ArrowUp goes back to b.
    await press(['ArrowDown', 'ArrowDown', 'ArrowDown', 'ArrowUp'])
    expect(box.getAttribute('aria-activedescendant')).toBe('qor-select-b')
    await press(['Enter'])
    expect([isOpen(), news()]).toEqual([false, [['change', 'b']]])

    await press(['Enter'])
    const field = document.querySelector('.list input')!
    // With no option active yet, Enter and space in the search field neither choose nor close.
    await press(['Enter', ' '], field)
    expect([isOpen(), news()]).toEqual([true, []])
    await press(['ArrowDown', 'Enter'], field)
    expect(news()).toEqual([['change', 'a']])
  })

  it('has not been left while its list is open', async () => {
    const { host, box, options } = open({ localdata: null })
    const left = vi.fn()
    host.addEventListener('focusout', left)
    const leave = () => box.dispatchEvent(new FocusEvent('focusout', { bubbles: true }))
    box.click()
    await nextTick()
    // The list is open, so the box's `focusout` must not reach the host. Once the second click has
    // closed the list, the same event does.
    leave()
    expect([options(), left.mock.calls]).toEqual([[], []])
    box.click()
    await nextTick()
    leave()
    expect(left).toHaveBeenCalledTimes(1)
  })

  it('keeps between least and most, and what is locked', async () => {
    const toast = vi.spyOn(feedback, 'toast').mockReturnValue()
    const { tap, news, find } = open({ multiple: true, min: 1, max: '3', lockdata: 'a', modelValue: 'a' })
    await tap('a')
    expect(news()).toEqual([])
    // c would be the fourth choice and is refused with a toast. The model is sorted, so b comes
    // before d although it was added later.
    for (const letter of ['d', 'b', 'c']) await tap(letter)
    expect(news()).toEqual([
      ['add', 'd'],
      ['change', 'a,d'],
      ['add', 'b'],
      ['change', 'a,b,d'],
    ])
    expect(toast.mock.lastCall?.[0].title).toBe('最多3选项')
    // Clearing keeps the locked a, so the model becomes a and not an empty text.
    find('[aria-label="清除"]').click()
    expect(news()).toEqual([
      ['clear', undefined],
      ['change', 'a'],
    ])
    await tap('a')
    expect(news()).toEqual([])
  })

  it('refuses to go below the least', async () => {
    const toast = vi.spyOn(feedback, 'toast').mockReturnValue()
    const { tap, news } = open({ multiple: true, min: 1, modelValue: 'b' })
    await tap('b')
    expect([news(), toast.mock.lastCall?.[0].title]).toEqual([[], '最少1选项'])
  })

  it('chooses a lone option by itself, and the default one for an empty value only', async () => {
    const lone = open({ localdata: [], oneselect: true })
    await lone.set({ localdata: ['a'] })
    expect(lone.news()).toEqual([['change', 'a']])
    const locked = open({ localdata: [{ value: 1, text: 'a', disable: true }], oneselect: true })
    expect(locked.news()).toEqual([])
    // An old record may name a class that the teacher no longer has.
    const old = open({ localdata: ['a'], oneselect: true, modelValue: 'x' })
    expect([old.news(), old.box.textContent]).toEqual([[], '请选择'])
    // Here 0 counts as empty, so the lone option replaces it.
    expect(open({ localdata: ['a'], oneselect: true, modelValue: 0 }).news()).toEqual([['change', 'a']])
    // A default beyond the end means the last option, d.
    expect(open({ defaultItem: 9 }).news()).toEqual([['change', 'd']])
    // The chosen option may not be loaded yet.
    expect(open({ defaultItem: 2, modelValue: 'x' }).news()).toEqual([])
  })

  it('searches, and an equal list that comes anew leaves the search alone', async () => {
    const { box, options, set } = open({ search: true })
    box.click()
    await nextTick()
    const field = document.querySelector('.list input') as HTMLInputElement
    field.value = 'c'
    field.dispatchEvent(new Event('input'))
    await nextTick()
    // The same options in another order count as an equal list, so the search still narrows them
    // to c.
    await set({ localdata: letters.toReversed() })
    expect(options().map(({ id }) => id)).toEqual(['qor-select-c'])
  })
})
