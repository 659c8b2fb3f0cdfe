import { expect, it, onTestFinished, vi } from 'vitest'
import { createApp, h, nextTick, ref, type SetupContext } from 'vue'
import type { VoiceTake } from '@/kit/record/take'
import VoicePanel from './VoicePanel.vue'

const recorder = vi.hoisted(() => ({ save: (_takes: VoiceTake[]) => {} }))

vi.mock('@/kit/record/join', () => ({ joinTakes: () => new Promise(() => {}) }))
vi.mock('@/common/RecordPanel.vue', () => ({
  default: (_: object, { emit }: SetupContext) => {
    recorder.save = (takes) => emit('takes', takes)
  },
}))

it.each([
  ['is added in parts', true, ['blob:1', 'blob:2']],
  ['is left out if the panel was closed, as the next student may be open', false, []],
])('a recording that takes too long to join %s', async (_, isOpen, paths) => {
  vi.useFakeTimers()
  const open = ref(true)
  const onVoice = vi.fn()
  const app = createApp({ render: () => h(VoicePanel, { open: open.value, onVoice }) })
  onTestFinished(() => {
    app.unmount()
    vi.useRealTimers()
  })
  app.mount(document.createElement('div'))
  const take = { duration: 2000, fileSize: 9, del: false }
  recorder.save(['blob:1', 'blob:2'].map((tempFilePath) => ({ ...take, tempFilePath })))
  open.value = isOpen
  await nextTick()
  await vi.runAllTimersAsync()
  expect(onVoice.mock.calls.map(([{ path }]) => path)).toEqual(paths)
})
