import { defineComponent, h } from 'vue'
import { afterEach, expect, it, vi } from 'vitest'
import { feedback } from '@/runtime/feedback'
import { pages } from '@/runtime/pages'
import { reportUploads } from '../file-picker/uploads'
import { show } from '../testing'
import QorPanel from './qor-panel.vue'

afterEach(() => document.body.replaceChildren())

const dialog = () => document.querySelector<HTMLElement>('[role="dialog"]')

it('shows the panel that the page names, and gives the name back by its button, its mask or the back key', async () => {
  let goBack = () => {}
  const ended = vi.fn()
  vi.spyOn(pages, 'onClose').mockImplementation((close) => {
    goBack = close
    return ended
  })
  const told: unknown[] = []
  const panel = show(QorPanel, {
    name: 'grade',
    title: '选择年级',
    modelValue: 'school',
    'onUpdate:modelValue': (flag: unknown) => {
      told.push(flag)
      void panel.set({ modelValue: flag })
    },
    onClose: () => told.push('close'),
  })
  expect(dialog()).toBeNull()
  const ways = [
    () => document.querySelector<HTMLElement>('[aria-label="关闭"]')?.click(),
    () => dialog()?.parentElement?.click(),
    () => goBack(),
  ]
  for (const close of ways) {
    await panel.set({ modelValue: 'grade' })
    expect(dialog()?.getAttribute('aria-label')).toBe('选择年级')
    dialog()?.click()
    close()
    expect(told.splice(0)).toEqual(['', 'close'])
    await panel.set({})
  }
  expect(ended).toHaveBeenCalledTimes(3)
  panel.close()
})

it('a bare value stays a bare value, and with keep-open the mask holds taps', async () => {
  const told: unknown[] = []
  const panel = show(QorPanel, {
    modelValue: true,
    keepOpen: true,
    'onUpdate:modelValue': (isOpen: unknown) => told.push(isOpen),
  })
  await panel.set({})
  dialog()?.parentElement?.click()
  expect(told).toEqual([])
  document.querySelector<HTMLElement>('[aria-label="关闭"]')?.click()
  expect(told).toEqual([false])
  panel.close()
})

const flush = () => new Promise((resolve) => setTimeout(resolve))

it('asks at the back key while a file in it is uploading, each time', async () => {
  const stops = new Set<() => void>()
  vi.spyOn(pages, 'onClose').mockImplementation((close) => {
    stops.add(close)
    return () => stops.delete(close)
  })
  const goBack = () => {
    const [close] = stops
    stops.delete(close)
    close()
  }
  const modal = vi.spyOn(feedback, 'modal')
  const answer = (confirm: boolean) => modal.mockResolvedValueOnce({ errMsg: '', confirm, cancel: !confirm })
  let isUploading = true
  const picker = defineComponent({ created: () => reportUploads(() => isUploading), render: () => null })
  const closed = vi.fn()
  const panel = show(QorPanel, { modelValue: true, onClose: closed }, { default: () => h(picker) })
  await panel.set({})
  for (const isConfirmed of [false, false, true]) {
    expect(closed).not.toHaveBeenCalled()
    answer(isConfirmed)
    goBack()
    await flush()
  }
  expect([closed.mock.calls.length, modal.mock.lastCall?.[0].title]).toEqual([1, '文件还未上传'])
  isUploading = false
  modal.mockClear()
  goBack()
  await flush()
  expect([closed.mock.calls.length, modal.mock.calls.length]).toEqual([2, 0])
  await panel.set({ modelValue: false })
  expect(stops.size).toBe(0)
  panel.close()
})
