/*
 * Tests the editor from its pure helpers up to the mounted components. The first cases call the
 * conversion to stored HTML, the format lookup, the link completion and the tool filter directly.
 * The later ones mount the link dialog and the whole editor through `show`, act on their DOM
 * elements and check what they hand to the page.
 */
import { afterEach, describe, expect, it, vi } from 'vitest'
import { feedback } from '@/runtime/feedback'
import { show } from '../testing'
import { fromSurface } from './content'
import { formatsAt, hexOf } from './formats'
import LinkForm from './LinkForm.vue'
import { linkAddress } from './links'
import QorEditor from './qor-editor.vue'
import { isWanted } from './tools'

it('stores nothing when there is nothing to see, and nothing that only the editor needs', () => {
  expect(['', '<p><br></p>', '<p> </p><p>\u00a0</p>'].map(fromSurface)).toEqual(['', '', ''])
  // The classes go first, which leaves the span without attributes, so it is unwrapped. The line
  // break is dropped because text precedes it, and the blank last paragraph is cut off.
  expect(fromSurface('<p class="a">好<span class="b">的</span><br></p><p><br></p>')).toBe('<p>好的</p>')
  // The empty b has to be removed before the span is looked at, or the span would still have a
  // child and stay.
  expect(fromSurface('<p>好<span style="color: red"><b></b></span></p>')).toBe('<p>好</p>')
})

it('tells which formats are on where the cursor is', () => {
  const root = document.createElement('div')
  root.innerHTML = `<ol><li><ul style='list-style-type: "☐ "'><li style="text-align: center; line-height: 2">
    <b><span style="color: rgb(255, 0, 0)"><sub>字</sub></span></b></li></ul></li></ol>`
  const { on, ...values } = formatsAt(root.querySelector('sub')!.firstChild, root)
  // The ordered list around the checklist is missing here, since only the innermost list counts.
  // Alignment and line height come from the list item, several levels above the text.
  expect([...on].sort()).toEqual(['align-center', 'bold', 'lineHeight', 'list-check', 'script-sub'])
  expect(hexOf(values.color)).toBe('#FF0000')
})

// The last three rows match neither a permitted scheme, nor a mail address, nor a dotted host
// name, so they yield an empty string.
it.each([
  ['https://school.cn/a?b=1', 'https://school.cn/a?b=1'],
  ['school.cn/notice', 'http://school.cn/notice'],
  ['192.168.1.5:8080', 'http://192.168.1.5:8080'],
  ['office@school.cn', 'mailto:office@school.cn'],
  ['tel:13800001234', 'tel:13800001234'],
  ['javascript:alert(1)', ''],
  ['data:text/html,x', ''],
  ['明天见', ''],
])('leads from %j to %j', (typed, address) => {
  expect(linkAddress(typed)).toBe(address)
})

it('leaves out the tools that a page doesn’t want', () => {
  const wanted = (...notools: string[]) =>
    ['font', 'format', 'bold'].filter((name) => isWanted(name, notools))
  // The "qor-" prefix is ignored and whole names are compared, so "format" is dropped while "font"
  // stays. "preview" matches none of the three and has no effect.
  expect(wanted('qor-format', 'preview')).toEqual(['font', 'bold'])
  expect(wanted('all')).toEqual([])
})

describe('the link dialog', () => {
  const confirmed = vi.fn()
  // The mock is shared by the tests in this block, and its calls are counted exactly.
  afterEach(() => confirmed.mockClear())

  function open(link: object) {
    const shown = show(LinkForm, { link, onConfirm: confirmed })
    const fill = async (placeholder: string, text: string) => {
      const field = shown.find(`[placeholder="${placeholder}"]`) as HTMLInputElement
      field.value = text
      // Setting the value from a script fires no event, so the form has to be told.
      field.dispatchEvent(new Event('input'))
    }
    const submit = () => shown.find('form').dispatchEvent(new Event('submit'))
    return { ...shown, fill, submit }
  }

  it('says what is wrong, and uses the address where words are missing', async () => {
    const toast = vi.spyOn(feedback, 'toast').mockReturnValue()
    const { fill, submit, close } = open({ alt: '', value: '' })
    submit()
    await fill('输入网址...', 'javascript:x')
    submit()
    await fill('输入网址...', 'school.cn')
    submit()
    // Three submits: an empty address and a forbidden scheme each give a message, and only the
    // third is confirmed, with the completed address standing in for the empty words.
    expect(toast.mock.calls.map(([{ title }]) => title)).toEqual(['请输入网址', '网址不正确'])
    expect(confirmed).toHaveBeenCalledExactlyOnceWith({ alt: 'http://school.cn', value: 'http://school.cn' })
    close()
  })

  it('lets other words lead to a file of the school, or nowhere', async () => {
    const { fill, submit, close } = open({ alt: '教案', value: '/uploads/a.docx' })
    await fill('输入说明', '新教案')
    // `linkAddress` would turn this path into an empty string, yet the dialog must hand it back
    // unchanged.
    submit()
    await fill('输入网址...', '')
    submit()
    // An existing link may be confirmed without an address, unlike the new one above; `insertLink`
    // then removes the link.
    expect(confirmed.mock.calls).toEqual([
      [{ alt: '新教案', value: '/uploads/a.docx' }],
      [{ alt: '新教案', value: '' }],
    ])
    close()
  })
})

it('hands a text that was set to the page, and shows it before the editor is there', async () => {
  const told = vi.fn()
  const shown = show(QorEditor, { modelValue: '<p>旧</p>', 'onUpdate:modelValue': told })
  const text = shown.find('[role=textbox]')
  await vi.waitUntil(() => text.textContent === '旧')
  ;(shown.vm.setContents as (html: string) => void)('<p>新</p>')
  await vi.waitUntil(() => text.textContent === '新')
  // Exactly one call also shows that displaying the initial text isn't reported as a change.
  expect(told).toHaveBeenCalledExactlyOnceWith('<p>新</p>')
  shown.close()
})
