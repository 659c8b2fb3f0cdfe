import { defineComponent, nextTick, useTemplateRef } from 'vue'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { show } from '../testing'
import QorFormsItem from '../forms-item/qor-forms-item.vue'
import QorForms from './qor-forms.vue'
import { converted, faultOf, type FormRule } from './rules'

const message = { errorMessage: 'no' }

it.each<[string, unknown, FormRule[], boolean]>([
  ['blank text is missing', '  ', [{ required: true, ...message }], false],
  ['an empty list is missing', [], [{ required: true, ...message }], false],
  ['zero is an answer', 0, [{ required: true, ...message }], true],
  ['an optional field may stay empty', '', [{ pattern: /^\d+$/, minLength: 2, ...message }], true],
  ['a pattern', '2022/2023', [{ pattern: /^[1-9][0-9]{3}-[1-9][0-9]{3}$/, ...message }], false],
  ['a character counts once', '𠮷田', [{ maxLength: 2, ...message }], true],
  ['a short list', [1], [{ minLength: 2, ...message }], false],
  ['an identity number', '11010519491231002X', [{ format: 'idcard', ...message }], true],
  ['one with a wrong last digit', '110105194912310021', [{ format: 'idcard', ...message }], false],
  ['a number', '12a', [{ format: 'number', ...message }], false],
])('rules: %s', (_, value, rules, passes) => expect(faultOf(value, rules)).toEqual(passes ? null : message))

it('tells the limits and asks twice of a pattern with a memory', () => {
  const rules = [{ minLength: 2, maxLength: 30, errorMessage: '在 {minLength} 到 {maxLength} 个字符' }]
  expect(faultOf('a', rules)?.errorMessage).toBe('在 2 到 30 个字符')
  const global = [{ pattern: /a/g, ...message }]
  expect([faultOf('a', global), faultOf('a', global)]).toEqual([null, null])
  expect(converted('3', [{ format: 'number', ...message }])).toBe(3)
})

describe('form', () => {
  const required = (errorMessage: string) => [{ required: true, errorMessage }]
  const Page = defineComponent({
    components: { QorForms, QorFormsItem },
    data: () => ({
      values: { title: '', pwd: 'a', repwd: 'b', classes: [] as number[], note: 'hidden' },
      isClassShown: true,
      trigger: 'blur',
      rules: {
        title: [...required('标题不能为空'), { minLength: 2, errorMessage: '标题太短' }],
        classes: required('未选择班级'),
        repwd: [
          {
            test: (value: unknown, { pwd }: Record<string, unknown>) => value === pwd,
            errorMessage: '两次密码输入不一致',
          },
        ],
      },
    }),
    template: `<qor-forms ref="form" :model="values" :rules="rules" :validate-trigger="trigger">
      <qor-forms-item v-if="isClassShown" name="classes" />
      <qor-forms-item name="title"><input class="title" v-model="values.title" /><button class="clear" /></qor-forms-item>
      <qor-forms-item name="pwd" /><qor-forms-item name="repwd" /><qor-forms-item label="加入班级" />
    </qor-forms>`,
  })
  const scrolled: string[] = []
  const open = () => {
    const shown = show(Page)
    const page = shown.vm as unknown as InstanceType<typeof Page>
    const form = page.$refs.form as InstanceType<typeof QorForms>
    const told = () =>
      [...shown.host.querySelectorAll('[role=alert]')].map((line) => line.textContent).filter(Boolean)
    return { ...shown, page, form, told }
  }
  beforeEach(() => {
    scrolled.length = 0
    vi.spyOn(Element.prototype, 'scrollIntoView').mockImplementation(function (this: Element) {
      scrolled.push(this.textContent)
    })
  })

  it('tells every fault, shows the first and gives the values of the shown rows', async () => {
    const { page, form, told } = open()
    expect(await form.validate()).toBeUndefined()
    expect(told()).toEqual(['未选择班级', '标题不能为空', '两次密码输入不一致'])
    expect(scrolled).toEqual(['未选择班级'])
    // A reply that fills in another field replaces the whole model.
    page.values = { ...page.values, note: 'late' }
    await nextTick()
    expect(told()).toContain('标题不能为空')
    page.isClassShown = false
    Object.assign(page.values, { title: '春游', repwd: 'a' })
    expect(await form.validate()).toEqual({ title: '春游', pwd: 'a', repwd: 'a' })
    expect(told()).toEqual([])
  })

  it('puts a row that came later in its place, and looks at one field alone', async () => {
    const { page, form, told } = open()
    page.isClassShown = false
    await nextTick()
    page.isClassShown = true
    expect(await form.validate()).toBeUndefined()
    expect(scrolled).toEqual(['未选择班级'])
    Object.assign(page.values, { title: '春游' })
    expect(await form.validate('title')).toMatchObject({ title: '春游' })
    expect(told()).toEqual(['未选择班级', '两次密码输入不一致'])
  })

  it.each([
    ['form', 0],
    ['forn', 1],
    ['adding', 0],
  ])('named "%s" gives %i warnings, in a page that itself checks "adding"', (name, warnings) => {
    const warn = vi.spyOn(console, 'warn').mockReturnValue()
    show({
      components: { QorForms },
      setup: () => ({ adding: useTemplateRef('adding'), rules: { title: required('') } }),
      template: `<qor-forms ref="${name}" :rules="rules" />`,
    })
    expect(warn).toHaveBeenCalledTimes(warnings)
  })

  it('names a rule whose row has another name, for it would never run', async () => {
    const warn = vi.spyOn(console, 'warn').mockReturnValue()
    const { page, form } = open()
    await form.validate()
    expect(warn).not.toHaveBeenCalled()
    Object.assign(page.rules, { titel: required('标题不能为空') })
    await form.validate()
    expect(warn.mock.calls.map(([text]) => text)).toEqual([expect.stringContaining('"titel"')])
  })

  it('checks a field when it is left, not when the focus stays in its row or goes to a panel', async () => {
    const { page, form, find, told } = open()
    const leave = async (to: EventTarget | null) => {
      find('.title').dispatchEvent(new FocusEvent('focusout', { bubbles: true, relatedTarget: to }))
      await nextTick()
      await nextTick()
    }
    page.values.title = '春'
    await leave(find('.clear'))
    expect(told()).toEqual([])
    const panel = document.createElement('div')
    panel.setAttribute('role', 'dialog')
    await leave(panel)
    expect(told()).toEqual([])
    await leave(null)
    expect(told()).toEqual(['标题太短'])
    page.values.title = ''
    await leave(null)
    expect(told()).toEqual([])

    // Once the form couldn't be sent, an empty field is an error.
    await form.validate()
    page.values.title = '春游'
    await nextTick()
    expect(told()).not.toContain('标题不能为空')
    page.values.title = ''
    await leave(null)
    expect(told()).toContain('标题不能为空')

    Object.assign(page, { trigger: 'submit', values: { ...page.values, title: '春' } })
    await nextTick()
    await leave(null)
    expect(told()).not.toContain('标题太短')
  })
})
