import { defineComponent, h, nextTick, type Component } from 'vue'
import { describe, expect, it, vi } from 'vitest'
import { feedback } from '@/runtime/feedback'
import QorDataCheckbox from '../data-checkbox/qor-data-checkbox.vue'
import QorDataSelect from '../data-select/qor-data-select.vue'
import QorForms from '../forms/qor-forms.vue'
import { show } from '../testing'
import { labelAlign, labelPosition, labelWidth, rowStyle, type RowLook } from './look'
import QorFormsItem from './qor-forms-item.vue'

const look: RowLook = {
  label: '标题',
  labelPosition: '',
  labelWidth: '',
  labelAlign: '',
  styles: {},
  margin: '0',
  padding: '0',
  contentAlign: '',
}
const form = { labelPosition: 'top', labelWidth: '6em', labelAlign: 'right' } as const

it('takes what a row leaves open from its form', () => {
  const widths = [80, '80', ''].map((width) => labelWidth({ ...look, labelWidth: width }, form))
  expect(widths).toEqual(['80px', '80', '6em'])
  expect([labelWidth(look), labelWidth({ ...look, label: '', labelWidth: 80 }, form)]).toEqual([
    '70px',
    'auto',
  ])
  expect([labelPosition('', form), labelPosition('left', form), labelPosition('')]).toEqual([
    'top',
    'left',
    'left',
  ])
  expect([labelAlign('', form), labelAlign('center', form), labelAlign('center')]).toEqual([
    'flex-end',
    'center',
    'flex-start',
  ])
  expect(rowStyle({ ...look, margin: '5 10', padding: 8 })).toEqual({
    margin: '5px 10px',
    padding: '8px',
  })
})

describe('row', () => {
  const title = [{ required: true, errorMessage: '标题不能为空' }]
  const Page = defineComponent({
    components: { QorForms, QorFormsItem },
    data: () => ({
      formData: { title: '', score: '', files: [] as string[] },
      rules: {
        title,
        score: [{ format: 'number' as const, errorMessage: '请输入数字' }],
        files: [{ required: true, errorMessage: '请选择文件' }],
      },
      trigger: 'blur',
      way: 'undertext',
      isOther: false,
      tips: '',
    }),
    template: `<qor-forms ref="form" :model="formData" :rules="rules" :validate-trigger="trigger" :err-show-type="way">
      <qor-forms-item ref="title" name="title" label="标题" required :tips="tips" errs="账号有误" />
      <qor-forms-item v-if="isOther" key="b" ref="other" name="score" label="得分" />
      <qor-forms-item v-else key="a" ref="score" name="score" label="分数" />
      <qor-forms-item ref="files" name="files" label="附件" />
      <qor-forms-item ref="own" name="own" label="网址" required />
    </qor-forms>`,
  })
  const open = () => {
    const shown = show(Page)
    const page = shown.vm as unknown as InstanceType<typeof Page>
    const refs = page.$refs as Record<string, InstanceType<typeof QorFormsItem>>
    const values = () => (page.$refs.form as InstanceType<typeof QorForms>).values
    const notes = () => [...shown.host.querySelectorAll('.notes')].map((note) => note.textContent)
    return { ...shown, page, refs, values, notes }
  }

  it('shows its fault in place of hint and fixed error, and forgets it with the next change', async () => {
    const { page, refs, notes } = open()
    page.tips = '30字以内'
    await nextTick()
    expect(notes()[0]).toBe('30字以内账号有误')
    expect(await refs.title.onFieldChange()).toEqual({ errorMessage: '标题不能为空' })
    await refs.files.onFieldChange()
    await nextTick()
    expect(notes()).toEqual(['标题不能为空', '', '请选择文件', ''])
    page.formData.title = '春游'
    page.formData.files.push('/a.jpg')
    await nextTick()
    await nextTick()
    expect(notes()).toEqual(['30字以内账号有误', '', '', ''])
  })

  it('keeps the value for the form, and a row that takes its place has it still', async () => {
    const { page, values } = open()
    page.formData.score = '7'
    await nextTick()
    expect(values().score).toBe(7)
    page.isOther = true
    await nextTick()
    expect(values().score).toBe(7)
    expect((page.$refs.form as InstanceType<typeof QorForms>).rows).toHaveLength(4)
  })

  it('checks a zero and an empty text by what the form holds', async () => {
    const { page, refs } = open()
    page.formData.title = '春游'
    await nextTick()
    expect(await refs.title.onFieldChange('')).toBeNull()
    expect(await refs.own.onFieldChange('')).toBeNull()
  })

  it('checks while typing, or tells in a toast, as the form wants it', async () => {
    const { page, refs, notes } = open()
    page.trigger = 'bind'
    page.formData.score = 'x'
    await nextTick()
    await nextTick()
    expect(notes()[1]).toBe('请输入数字')
    const toast = vi.spyOn(feedback, 'toast').mockReturnValue()
    page.way = 'toast'
    await nextTick()
    await refs.score.onFieldChange()
    await nextTick()
    expect([notes()[1], toast.mock.lastCall?.[0].title]).toEqual(['', '请输入数字'])
  })

  it('takes rules of its own, and they go with it', async () => {
    const { page, refs } = open()
    refs.score.setRules([{ required: true, errorMessage: '分数不能为空' }])
    expect(await refs.score.onFieldChange()).toEqual({ errorMessage: '分数不能为空' })
    page.isOther = true
    await nextTick()
    expect(await refs.other.onFieldChange()).toBeNull()
  })
})

it('shows the value of its field as the control does', () => {
  const localdata = ['课前', '课中', '课后'].map((text, at) => ({ value: at + 1, text }))
  const textIn = (control: Component, multiple: boolean, value: unknown) => {
    const { vm, close } = show(QorFormsItem, {}, { default: () => h(control, { localdata, multiple }) })
    const text = (vm.textOf as (value: unknown) => string)(value)
    close()
    return text
  }
  for (const control of [QorDataSelect, QorDataCheckbox])
    expect([textIn(control, false, 2), textIn(control, true, '1,3'), textIn(control, false, '')]).toEqual([
      '课中',
      '课前、课后',
      '',
    ])
  expect(textIn(QorDataSelect, false, 801011)).toBe('另一选项')
})

it('opens the chooser when its label is tapped, but presses no other button', () => {
  const [clear, open] = [vi.fn(), vi.fn()]
  const buttons = () => [
    h('button', { onClick: clear }),
    h('button', { 'aria-haspopup': 'dialog', onClick: open }),
  ]
  const { host, close } = show(QorFormsItem, { label: '开始时间', required: true }, { default: buttons })
  expect(host.textContent).toBe('*开始时间')
  host.querySelector<HTMLElement>('.label')!.click()
  expect([clear, open].map((tap) => tap.mock.calls.length)).toEqual([0, 1])
  close()
})
