/*
 * Checks how `qor-file-open` bridges the time until its viewer is loaded. A small viewer takes the
 * place of the real one and notes each address in `opened`, with two of the properties it was
 * given. `slowLine` must come before `place`, because it holds back the import that mounting
 * starts.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { defineComponent } from 'vue'
import { feedback } from '@/runtime/feedback'
import { show } from '../testing'
import QorFileOpen from './qor-file-open.vue'

const opened: unknown[][] = []
const Viewer = defineComponent({
  props: { previewapi: Boolean, direction: { type: String, default: '' } },
  emits: ['open'],
  methods: {
    open(address: string) {
      opened.push([address, this.previewapi, this.direction])
      this.$emit('open', address)
    },
  },
  render: () => undefined,
})

/** Delays loading the viewer until the test lets it succeed or fail. */
function slowLine() {
  let attempt: ((isOnline: boolean) => void) | undefined
  vi.doMock('./FileViewer.vue', async () => {
    if (!(await new Promise<boolean>((settle) => (attempt = settle)))) throw new Error('no network')
    return { default: Viewer }
  })
  return async (isOnline: boolean) => {
    const answer = await vi.waitUntil(() => attempt)
    // Forgotten at once, so that the next answer waits for the next import instead of settling
    // this one twice.
    attempt = undefined
    answer(isOnline)
  }
}

function place(props = {}) {
  const shown = show(QorFileOpen, { previewapi: true, direction: 'portrait', ...props })
  return { ...shown, opener: shown.vm as unknown as InstanceType<typeof QorFileOpen> }
}

afterEach(() => {
  opened.length = 0
  vi.doUnmock('./FileViewer.vue')
  // Without this, the next test could get the viewer that is already loaded, and its import would
  // never wait.
  vi.resetModules()
})

it('keeps a tap until its viewer has arrived, and tries again after a failure', async () => {
  const answer = slowLine()
  const toast = vi.spyOn(feedback, 'toast').mockReturnValue()
  const loading = vi.spyOn(feedback, 'loading')
  const hideLoading = vi.spyOn(feedback, 'hideLoading')
  const onOpen = vi.fn()
  const { opener, close } = place({ onOpen })
  // No tap has happened yet: this import begins with mounting. The loading indicator is counted
  // only once below, so it belongs to the tap.
  await answer(false)

  void opener.open('/a.pdf')
  expect(loading).toHaveBeenCalledOnce()
  await answer(false)
  await vi.waitUntil(() => toast.mock.calls.length)
  expect([toast.mock.lastCall?.[0].title, hideLoading.mock.calls.length]).toEqual(['请检查网络是否正常', 1])

  void opener.open('/b.pdf')
  await answer(true)
  await vi.waitUntil(() => opened.length)
  // The viewer is there now, so this opens at once, without a loading indicator.
  void opener.open('/c.pdf')
  expect(opened).toEqual([
    ['/b.pdf', true, 'portrait'],
    ['/c.pdf', true, 'portrait'],
  ])
  expect(onOpen.mock.calls).toEqual([['/b.pdf'], ['/c.pdf']])
  expect(hideLoading).toHaveBeenCalledTimes(2)
  close()
})

it('opens nothing any more when its page has closed', async () => {
  const answer = slowLine()
  const hideLoading = vi.spyOn(feedback, 'hideLoading')
  const { opener, close } = place()
  void opener.open('/a.pdf')
  close()
  expect(hideLoading).toHaveBeenCalledOnce()
  await answer(true)
  // Gives the late viewer time to open something, which it must not do.
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect([opened, hideLoading.mock.calls.length]).toEqual([[], 1])
})
