/*
 * Drives a mounted search bar the way a page would, with a model that flows in a circle. The page
 * takes each update, strips a leading "#" and hands the result back as the new `modelValue`. Each
 * listener notes its event with the text that is bound at that moment, so one list proves both the
 * order of the events and whether the model was updated before them. The helpers type, confirm and
 * cancel through DOM events and wait for the next rendering.
 */
import { expect, it, vi } from 'vitest'
import { show } from '../testing'
import QorSearchBar from './qor-search-bar.vue'

/** Mounts a page with a search bar, which removes a "#" at the beginning of the text. */
function searchPage(props: Record<string, unknown> = {}) {
  const page = { searchValue: '' }
  const told: string[] = []
  const tell = (event: string) => () => void told.push(`${event} (${page.searchValue})`)
  const bar = show(QorSearchBar, {
    modelValue: '',
    'onUpdate:modelValue': (text: string) => {
      page.searchValue = text.replace(/^#/, '')
      // `bar` is assigned only when `show` has returned, so this callback must not run while the
      // bar is still being mounted.
      void bar.set({ modelValue: page.searchValue })
    },
    onConfirm: tell('confirm'),
    onCancel: tell('cancel'),
    onSearch: tell('search'),
    ...props,
  })
  const field = bar.find('input') as HTMLInputElement
  return {
    field,
    has: (text: string) => Boolean(bar.host.querySelector(`[aria-label="${text}"]`)),
    // Takes the events out of the list, so each call gives only those since the previous one. A
    // bare `told()` discards them.
    told: () => told.splice(0),
    async type(text: string) {
      field.value = text
      field.dispatchEvent(new Event('input'))
      // Changes no property; it is called for the tick it waits, after which the DOM is up to
      // date.
      await bar.set({})
    },
    async confirm() {
      bar.find('form').dispatchEvent(new Event('submit', { cancelable: true }))
      await bar.set({})
    },
    async cancel() {
      bar.find('.cancel').click()
      await bar.set({})
    },
  }
}

it('binds the text that was searched for, not the one being typed', async () => {
  const { type, confirm, told, field } = searchPage()
  await type('#期末')
  expect(told()).toEqual([])
  await confirm()
  expect(told()).toEqual(['confirm (期末)', 'search (期末)'])
  expect(field.value).toBe('期末')
})

it('searches for a name or a mobile number however it was copied', async () => {
  const whileTyping = vi.fn()
  const { type, confirm, field } = searchPage({ onInput: whileTyping })
  const searched = []
  for (const text of [' 陆嘉树 ', '+86 138-0000 1030', '七年级 1班']) {
    await type(text)
    await confirm()
    searched.push(field.value)
  }
  // Spaces around a name go, and a copied number loses its +86, hyphen and space, but the space
  // inside a class name stays.
  expect(searched).toEqual(['陆嘉树', '13800001030', '七年级 1班'])
  expect(whileTyping.mock.calls.flat()).toEqual(searched)
})

it('cancels a search with its text still bound, and searches again only if there was one', async () => {
  const { type, confirm, cancel, told, field } = searchPage()
  await type('期末')
  await cancel()
  // Nothing had been confirmed, so there is no search to undo and no "search" event.
  expect(told()).toEqual(['cancel ()'])
  expect(field.value).toBe('')
  await type('期末')
  await confirm()
  told()
  await cancel()
  // The cancel handler still sees the old text; the search after it already sees the empty one.
  expect(told()).toEqual(['cancel (期末)', 'search ()'])
})

it('tells what was typed, not the letters on their way to a word', async () => {
  const typed = vi.fn()
  const { field, type } = searchPage({ onInput: typed })
  // An input method sends such events while a word is being composed. They must not reach
  // `onInput`.
  field.dispatchEvent(new InputEvent('input', { isComposing: true }))
  await type('期末')
  expect(typed.mock.calls).toEqual([['期末']])
})

it('clears by a button while there is text, unless there is to be none', async () => {
  const [bar, bare] = [searchPage(), searchPage({ clearButton: 'none' })]
  expect(bar.has('清空')).toBe(false)
  await Promise.all([bar.type('a'), bare.type('a')])
  expect([bar.has('清空'), bare.has('清空')]).toEqual([true, false])
})

it('can still be cancelled after a tap beside the empty field', async () => {
  const { field, type, cancel, told } = searchPage()
  field.dispatchEvent(new Event('focus'))
  field.dispatchEvent(new Event('blur'))
  await type('')
  // `find` throws if nothing matches, so this also proves that the cancel button is still there.
  await cancel()
  expect(told()).toEqual(['cancel ()'])
})

it('ends with an empty text that is confirmed, unless it can still be cancelled', async () => {
  const [bar, stays] = [searchPage(), searchPage({ cancelButton: 'always' })]
  await Promise.all([bar.confirm(), stays.confirm()])
  // Confirming an empty text also cancels, unless the cancel button is permanent.
  expect(bar.told()).toEqual(['confirm ()', 'search ()', 'cancel ()'])
  expect(stays.told()).toEqual(['confirm ()', 'search ()'])
})
