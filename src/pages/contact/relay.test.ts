/*
 * Runs the mixin in a bare host component with the upload, the toast and `chatSend` mocked, and
 * judges it by the calls these received. `share` stores a file, hands it to the tab and taps the
 * receivers; each test then calls `relay` itself.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { chatTarget } from '@/app/chat-target'
import { deferred } from '@/common/page.fixture'
import { installLibrary } from '@/lib/install'
import { toast, upload } from '@/lib/uniapi'
import { $uStore, state, type Open } from '@/store'
import { relayMixin } from './relay-mixin'

vi.mock('@/lib/uniapi', async (original) => ({
  ...(await original<object>()),
  toast: vi.fn(),
  upload: vi.fn(),
}))

const UPLOADED = { statusCode: 200, data: { status: '200', url: '/uploads/a.pdf' } } as Awaited<
  ReturnType<typeof upload>
>
const chatSend = vi.fn(async (_mine: Open, _to: Open) => {})
const receivers = () => chatSend.mock.calls.map(([, to]) => to.id)

beforeEach(() => {
  $uStore('vuex_user.userInfo', { uniquecode: 'usr1' })
  $uStore('vuex_chat.mine', { id: 'usr1' })
  vi.mocked(upload).mockResolvedValue(UPLOADED)
})
afterEach(() => vi.resetAllMocks())

async function share(fileName: string, size: number, targets: number) {
  const file = { fileName, name: '', filePath: `/in/${fileName}`, path: '', type: '', createTime: 0, size }
  $uStore('vuex_repost', [file])
  const $app = { chatSend, removeSchemes() {}, getChatTo: (record: Open) => chatTarget(record, []) }
  const host = createApp({
    mixins: [relayMixin],
    created() {
      // `$later` does nothing here, so the progress bar isn't set back.
      Object.assign(this, { $app, $later() {} })
    },
    render: () => null,
  })
  installLibrary(host)
  const tab = host.mount(document.createElement('div')) as InstanceType<typeof relayMixin>
  // With both kinds granted, `repostMessage` doesn't ask for a permission.
  tab.granted = { album: true, storage: true }
  await tab.repostMessage(file)
  // Multiple choice must be on before the taps, or each tap would replace the receiver before it.
  tab.switchRepost()
  for (let n = 1; n <= targets; n++) tab.clicks({ id: `stu${n}`, username: '同学', avatarArr: [] })
  return tab
}

// 10 × 1024 × 1024 is 10485760: exactly 10M still passes, one byte more is refused.
test.each([
  [10485760, '分享完成'],
  [10485761, '图片超过10M'],
])('a picture of %i bytes: %s', async (size, text) => {
  await (await share('a.png', size, 1)).relay()
  expect(toast).toHaveBeenLastCalledWith(text)
})

test('nine targets get one message, under the edited name', async () => {
  // The tenth tap is refused with the toast. 1572864 bytes are 1.5 × 1024 × 1024, hence `1.50M`
  // below.
  const tab = await share('a.pdf', 1572864, 10)
  expect(toast).toHaveBeenCalledWith('分享限制最多9个')
  tab.repostitem!.name = '卷|1'
  await tab.relay()
  expect(receivers()).toHaveLength(9)
  expect(chatSend.mock.calls[8][0]).toEqual(chatSend.mock.calls[0][0])
  expect(chatSend.mock.calls[0][0]).toMatchObject({
    msg: 6,
    content: expect.stringMatching(/^file\(\/uploads\/a.pdf\)\[卷%7C1\]\[\w+\]\[1.50M\]$/),
  })
})

test('a queued message counts as sent, and a second try goes on where the first one failed', async () => {
  const tab = await share('a.pdf', 1, 3)
  // The first rejection means queued, so `stu1` is served and the loop goes on. The second one
  // stops it at `stu2`, where the next try starts.
  chatSend.mockRejectedValueOnce('sendSocketMessage:fail').mockRejectedValueOnce('chat is self')
  await tab.relay()
  expect(receivers()).toEqual(['stu1', 'stu2'])
  await tab.relay()
  expect(receivers()).toEqual(['stu1', 'stu2', 'stu2', 'stu3'])
  expect(upload).toHaveBeenCalledOnce()
})

test('an upload that ends after cancelling is kept, but not sent', async () => {
  const slow = deferred<typeof UPLOADED>()
  vi.mocked(upload).mockReturnValue(slow.promise)
  const tab = await share('a.pdf', 1, 1)
  const attempt = tab.relay()
  // `relay` is waiting for the upload at this point, so its attempt is no longer the current one
  // when the URL arrives.
  tab.cancelRelay()
  slow.resolve(UPLOADED)
  await attempt
  expect([receivers(), state.vuex_repost[0].url]).toEqual([[], '/uploads/a.pdf'])
  expect(toast).not.toHaveBeenCalled()
})
