/*
 * Checks the functions that tidy typed text on their own, then the field inside a small page that
 * binds it with v-model. The mounted tests compare two values that may differ while the field has
 * focus: the page's tidied text and what the input shows.
 */
import { defineComponent, nextTick } from 'vue'
import { expect, it } from 'vitest'
import { show } from '../testing'
import QorEasyinput from './qor-easyinput.vue'
import { matesFor, valueOf, withoutGaps } from './typed'

it('reads a text as its kind of field means it', () => {
  expect(valueOf(' teacher ', 'text')).toBe('teacher')
  expect(valueOf('138 0013 8000', 'tel')).toBe('13800138000')
  // Spaces may be part of a password, and full-width ones indent a paragraph, so both stay.
  expect([valueOf(' a b ', 'password'), valueOf('　　各位家长', 'textarea')]).toEqual([
    ' a b ',
    '　　各位家长',
  ])
  expect([valueOf(' a b ', 'text', 'all'), valueOf(' a b ', 'text', 'none')]).toEqual(['ab', ' a b '])
  expect([withoutGaps('138-0013 8000', 'number'), withoutGaps('-3.5', 'digit')]).toEqual([
    '13800138000',
    '-3.5',
  ])
  expect(withoutGaps('a - b', 'text')).toBe('a - b')
  // The text already typed and the empty one are not suggested, and the number 139 comes back as
  // text.
  expect(matesFor('13', ['13800001234', 139, '13', '', '020'])).toEqual(['13800001234', '139'])
})

const Page = defineComponent({
  components: { QorEasyinput },
  data: () => ({ text: '' as string | number, confirmed: '', left: '' }),
  template: `<qor-easyinput v-model="text" autocomplete="username" placeholder="账号" @confirm="confirmed = $event"
    @blur="left = $event.detail.value" />`,
})

function open() {
  const shown = show(Page)
  const page = shown.vm as unknown as InstanceType<typeof Page>
  const field = shown.find('input') as HTMLInputElement
  // Setting `value` from a script fires no event, so the input event is sent by hand.
  const type = async (text: string) => {
    field.value = text
    field.dispatchEvent(new Event('input'))
    await nextTick()
  }
  return { ...shown, page, field, type }
}

it('tells the tidied text and leaves alone what is being typed', async () => {
  const { page, field, type } = open()
  field.focus()
  await type('li ')
  // Writing "li" back into the field would swallow the space, and "li lei" could never be typed.
  // The field itself is tidied on leaving it.
  expect([page.text, field.value]).toEqual(['li', 'li '])
  await type('li lei ')
  field.blur()
  await nextTick()
  expect([page.text, field.value, page.left]).toEqual(['li lei', 'li lei', 'li lei'])
  page.text = 5
  await nextTick()
  expect(field.value).toBe('5')
  expect(field.getAttribute('autocomplete')).toBe('username')
})

it('clears with the cross, confirms with Enter, but not in the middle of a Chinese word', async () => {
  const { page, field, find, type } = open()
  field.focus()
  await type('teacher')
  // During composition, Enter belongs to the input method, so nothing may be confirmed yet.
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', isComposing: true }))
  expect(page.confirmed).toBe('')
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }))
  expect(page.confirmed).toBe('teacher')
  field.focus()
  await nextTick()
  find('[aria-label="清除"]').click()
  await nextTick()
  expect([page.text, field.value]).toEqual(['', ''])
})
