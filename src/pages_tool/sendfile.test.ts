import { beforeEach, expect, it, vi } from 'vitest'
import { toast } from '@/lib/uniapi'
import { Delivery, sendList, terminalIn } from './sendfile'

vi.mock('@/lib/uniapi', () => ({ toast: vi.fn() }))
beforeEach(() => void vi.mocked(toast).mockClear())

const toasts = () => vi.mocked(toast).mock.calls.flat()
const portsOf = () => ({
  obstacle: () => '',
  findTarget: vi.fn(async () => 'screen'),
  send: vi.fn(),
  wait: async () => {},
})

it('sends only what is uploaded, and only to a terminal', () => {
  const image = [{ name: 'a', url: '/a.png', path: 'blob:a' }, { name: 'b' }]
  expect(sendList({ image, video: [{ name: 'c' }], file: [], link: [] }, { memid: 1 })).toEqual({
    image: [{ name: 'a', url: '/a.png', memid: 1 }],
  })
  expect(['airDrop+7', 'airDrop+', 'teachLogin+7'].map(terminalIn)).toEqual(['7', '', undefined])
})

it('a second press during the presence check sends nothing', async () => {
  const [delivery, ports] = [new Delivery(), portsOf()]
  await Promise.all([delivery.submit(ports), delivery.submit(ports)])
  expect([ports.send.mock.calls, toasts()]).toEqual([[['screen']], ['请稍等投送完成', '文件已投送']])
})

it('makes five attempts, then one a press until it succeeds', async () => {
  const [delivery, ports] = [new Delivery(), portsOf()]
  const attemptsOf = async (send: () => Promise<void>) => {
    ports.send.mockReset().mockImplementation(send)
    await delivery.submit(ports)
    return ports.send.mock.calls.length
  }
  const fail = () => Promise.reject('down')
  expect([
    await attemptsOf(fail),
    await attemptsOf(fail),
    await attemptsOf(async () => {}),
    await attemptsOf(fail),
  ]).toEqual([5, 1, 1, 5])
  expect(toasts().slice(1, 3)).toEqual(['服务异常，请稍后再试', '文件已投送'])
})
