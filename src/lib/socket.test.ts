import { beforeEach, describe, expect, test, vi } from 'vitest'
import { events } from '@/runtime/events'
import { net } from '@/runtime/net'
import { storage } from '@/runtime/storage'
import { SocketClient } from './socket'

/** A connection that the test controls. */
class Line extends EventTarget {
  readyState: number = WebSocket.CONNECTING
  sent: Record<string, unknown>[] = []
  send = (text: string) => void this.sent.push(JSON.parse(text))
  close = vi.fn(() => (this.readyState = WebSocket.CLOSING))

  open() {
    this.readyState = WebSocket.OPEN
    this.dispatchEvent(new Event('open'))
  }
  breaks() {
    this.readyState = WebSocket.CLOSED
    this.dispatchEvent(new Event('error'))
    this.ends()
  }
  ends() {
    this.readyState = WebSocket.CLOSED
    this.dispatchEvent(new Event('close'))
  }
  brings(frame: unknown) {
    const data = typeof frame === 'string' ? frame : JSON.stringify(frame)
    this.dispatchEvent(new MessageEvent('message', { data }))
  }
  get types() {
    return this.sent.map(({ type }) => type)
  }
  get texts() {
    return this.sent.flatMap(({ data }) => (data as { mine?: { content: string } }).mine?.content ?? [])
  }
}

let lines: Line[]
const line = () => lines.at(-1)!
const openClient = () => {
  const client = new SocketClient('wss://school/socket')
  client.socketinit()
  return client
}
const write = (content: string, { sender = 'usr1', to = 'usr2' } = {}) => ({
  mine: { id: sender, uuid: `${content}-id`, content },
  to: { id: to },
})
const echo = (content: string, { sender = 'usr1', to = 'usr2' } = {}) => ({
  type: 'chat',
  data: { id: sender, toId: to, uuid: `${content}-id`, mine: true, cid: 7 },
})

beforeEach(() => {
  localStorage.clear()
  vi.useFakeTimers()
  events.off('socketRepeat')
  lines = []
  vi.spyOn(net, 'openSocket').mockImplementation(() => {
    lines.push(new Line())
    return line() as unknown as WebSocket
  })
  return () => vi.useRealTimers()
})

test.each(['https://school/socket', '', 'ws:/school'])('no connection to "%s"', (address) => {
  const client = new SocketClient(address)
  expect(client.errorMsg).toBe('websocket的服务器url不符合ws://或wss://格式')
  expect(client.socketinit()).toBe(false)
  expect(client.errorMsg).toBe('websocket的url不能为空')
  expect(lines).toEqual([])
})

describe('reconnecting', () => {
  test('waits 2 seconds at first, 3 after an opening, and ever longer up to 10', () => {
    const waits: number[] = []
    events.on('socketRepeat', (wait) => waits.push(wait))
    openClient()
    line().ends()
    vi.advanceTimersByTime(1999)
    expect(lines).toHaveLength(1)
    vi.advanceTimersByTime(1)
    expect(lines).toHaveLength(2)

    line().open()
    for (let attempt = 0; attempt < 10; attempt += 1) {
      line().ends()
      vi.advanceTimersByTime(10000)
    }
    expect(waits).toEqual([2, 3, 4, 5, 6, 7, 8, 9, 10, 10, 10])
  })

  test('tells in order what happened, and an error with its close makes one new attempt', () => {
    const told: string[] = []
    const ends = (['socketOpen', 'socketRepeat', 'socketError', 'socketClose'] as const).map((name) =>
      events.on(name, (...values) => told.push([name, ...values].join(' '))),
    )
    const client = openClient()
    line().open()
    expect(client).toMatchObject({ socketStart: true, errorMsg: '' })
    line().breaks()
    expect(client).toMatchObject({ socketStart: false, errorMsg: 'WebSocket 已关闭!' })
    expect(told).toEqual(['socketOpen', 'socketRepeat 3', 'socketError', 'socketRepeat 4', 'socketClose'])
    vi.advanceTimersByTime(3999)
    expect(lines).toHaveLength(1)
    vi.advanceTimersByTime(1)
    expect(lines).toHaveLength(2)
    ends.forEach((end) => end())
  })

  test('the callbacks go along to the next connection; what an old one still says is nobody’s business', () => {
    const client = new SocketClient('ws://school')
    const [onOpen, onError, onClose] = [vi.fn(), vi.fn(), vi.fn()]
    client.socketinit(onOpen, onError, onClose)
    const [first] = lines
    first.open()
    first.breaks()
    vi.advanceTimersByTime(4000)
    line().open()
    expect(onOpen.mock.calls).toEqual([[client], [client]])
    expect(onError).toHaveBeenCalledOnce()
    expect(onClose).toHaveBeenCalledExactlyOnceWith('socket close')
    first.ends()
    expect(client.socketStart).toBe(true)
  })

  test('an address that the platform refuses is tried again like a failed one', () => {
    vi.mocked(net.openSocket).mockImplementationOnce(() => {
      throw new DOMException('mixed content', 'SecurityError')
    })
    const client = openClient()
    expect(client.errorMsg).toBe('WebSocket连接打开失败，请检查！')
    vi.advanceTimersByTime(2000)
    expect(lines).toHaveLength(1)
  })

  test('without a limit there is no second attempt', () => {
    new SocketClient('ws://school', null, 0).socketinit()
    line().ends()
    vi.advanceTimersByTime(60000)
    expect(lines).toHaveLength(1)
  })
})

describe('the queue', () => {
  test('keeps what can’t go out, in order, and an equal message once with its new time', async () => {
    const client = openClient()
    const first = client.login({ mid: 'usr1' })
    await expect(first).rejects.toBe('sendSocketMessage:fail')
    expect(client.errorMsg).toBe('未连接WebSocket,请检查')
    const page = write('一')
    void client.chat(page)
    page.mine.content = 'the page already writes the next message here'
    vi.advanceTimersByTime(50)
    void client.login({ mid: 'usr1' })
    const now = Date.now()
    void client.online('c1', 0)

    line().open()
    expect(line().types).toEqual(['login', 'chat', 'online'])
    expect(line().sent[0]).toEqual({
      type: 'login',
      data: { mid: 'usr1' },
      from: client.from,
      uniquetime: now,
    })
    expect(line().texts).toEqual(['一'])
    expect(line().sent[2].from).toBe(0)
    await expect(client.pong()).resolves.toEqual({ errMsg: 'sendSocketMessage:ok' })
  })

  test('a closing connection takes nothing, whatever it says', async () => {
    const client = openClient()
    line().open()
    line().readyState = WebSocket.CLOSING
    await expect(client.groupin({ mid: 'usr1' })).rejects.toBe('sendSocketMessage:fail')
    expect(line().sent).toEqual([])
    line().ends()
    vi.advanceTimersByTime(3000)
    line().open()
    expect(line().types).toEqual(['groupin'])
  })

  test('a failed hand-over keeps the message and rejects with the reason', async () => {
    const client = openClient()
    line().open()
    const reason = new Error('too large')
    vi.spyOn(line(), 'send').mockImplementationOnce(() => {
      throw reason
    })
    await expect(client.groupin({ mid: 'usr1' })).rejects.toBe(reason)
    client.nextQueue()
    expect(line().types).toEqual(['groupin'])
  })

  test('what isn’t a message is refused and holds up nobody', async () => {
    const client = openClient()
    line().open()
    const endless: Record<string, unknown> = {}
    endless.self = endless
    for (const message of [[], new Date(), endless, { data: 5n }, { data: '长'.repeat(300_000) }]) {
      await expect(client.send(message)).rejects.toBe('请检查发送消息格式')
    }
    void client.ping()
    expect(line().types).toEqual(['ping'])
  })

  test('builders send nothing without what their message needs', () => {
    const client = openClient()
    line().open()
    const nothing = [
      client.login(),
      client.login({ mid: '' }),
      client.chat({ mine: { id: 'usr1' }, to: {} }),
      client.cmd({ mid: 'c1' }),
      client.publish({ channel: 'a', type: 'b' }),
      client.subscribe({}),
      client.online(''),
    ]
    expect(nothing.every((sent) => sent === undefined)).toBe(true)
    expect(line().sent).toEqual([])
  })
})

test('a sports device hears its own frames and a beating heart', () => {
  const client = new SocketClient({ url: 'ws://10.0.0.7', server: 'vantor' })
  client.socketinit()
  line().open()
  void client.vantor(3, { speed: 5 })
  vi.advanceTimersByTime(100000)
  expect(line().sent).toEqual([{ cmd: 3, data: { speed: 5 } }, { cmd: 1 }, { cmd: 1 }])
  line().ends()
  expect(vi.getTimerCount()).toBe(1)
})

test('frames arrive as records when they are such, else as they came; empty ones don’t', () => {
  const client = openClient()
  const heard: unknown[] = []
  line().open()
  client.onmessage((frame) => heard.push(frame))
  for (const frame of ['', '{"type":"ping"}', '[1]', '5', 'hello', '{"broken']) line().brings(frame)
  expect(heard).toEqual([{ type: 'ping' }, [1], '5', 'hello', '{"broken'])
})

describe('a chat message', () => {
  test('goes out again over each new connection, before what came later, until it is echoed', () => {
    const client = openClient()
    line().open()
    for (const content of ['一', '二', '三']) void client.chat(write(content))
    void client.pong()
    line().brings(echo('二'))
    line().ends()
    void client.chat(write('四'))

    vi.advanceTimersByTime(3000)
    line().open()
    expect(line().texts).toEqual(['一', '三', '四'])
    expect(line().types).not.toContain('pong')
    for (const content of ['一', '三', '四']) line().brings(echo(content))
    line().ends()
    vi.advanceTimersByTime(3000)
    line().open()
    expect(line().sent).toEqual([])
  })

  test('is the same only with the same sender, conversation and id', () => {
    const client = openClient()
    line().open()
    void client.chat(write('通知', { to: 'cls1' }))
    void client.chat(write('通知', { to: 'cls2' }))
    line().brings(echo('通知', { to: 'cls2' }))
    line().brings(echo('通知', { to: 'cls1', sender: 'usr9' }))
    line().ends()
    vi.advanceTimersByTime(3000)
    line().open()
    expect(line().sent).toMatchObject([{ data: { to: { id: 'cls1' } } }])
  })

  test('survives a restart of the app, and waits until its own sender is back', () => {
    const before = openClient()
    for (const content of ['一', '二']) void before.chat(write(content))
    storage.set('unsent/usr1/usr2/broken', { type: 'login' })

    const client = openClient()
    line().open()
    void client.login({ mid: 'usr5' })
    void client.chat(write('别人的', { sender: 'usr5' }))
    expect(line().texts).toEqual(['别人的'])
    void client.logout()
    line().ends()
    vi.advanceTimersByTime(3000)
    line().open()
    expect(line().texts).toEqual([])

    void client.login({ mid: 'usr1' })
    void client.chat(write('三'))
    expect(line().types[0]).toBe('login')
    expect(line().texts).toEqual(['一', '二', '三'])
    for (const content of ['一', '二', '三']) line().brings(echo(content))
    expect(storage.keys().filter((key) => key.startsWith('unsent/usr1'))).toEqual(['unsent/usr1/usr2/broken'])
  })
})

test('a refused chat message is kept for a day, and goes out again only when asked', () => {
  const refusal = (content: string) => {
    const { type, data } = echo(content)
    return { type, data: { ...data, system: true, content: 'error' } }
  }
  const texts = (client: SocketClient) => client.refused.map(({ mine }) => mine.content)
  const before = openClient()
  for (const content of ['一', '二']) void before.chat(write(content))
  vi.advanceTimersByTime(90_000_000)
  line().open()
  for (const content of ['一', '二']) line().brings(refusal(content))
  const client = openClient()
  line().open()
  void client.login({ mid: 'usr1' })
  expect([line().texts, texts(client)]).toEqual([[], ['一', '二']])
  void client.chat(write('一'))
  line().brings(echo('一'))
  expect([line().texts, texts(client)]).toEqual([['一'], ['二']])
  vi.advanceTimersByTime(86_500_000)
  expect([texts(client), storage.keys().filter((key) => key.startsWith('unsent'))]).toEqual([[], []])
})

describe('a connection in a dead spot', () => {
  test('is replaced when the echo stays away, less often when that doesn’t help', () => {
    const client = openClient()
    line().open()
    void client.chat(write('一'))
    vi.advanceTimersByTime(14000)
    line().brings({ type: 'notice' })
    vi.advanceTimersByTime(14000)
    expect(client.socketStart).toBe(true)
    vi.advanceTimersByTime(1000)
    expect(client.socketStart).toBe(false)
    vi.advanceTimersByTime(3000)
    line().open()
    expect(line().texts).toEqual(['一'])
    vi.advanceTimersByTime(29000)
    expect(client.socketStart).toBe(true)
    line().brings(echo('一'))
    vi.advanceTimersByTime(600000)
    expect(client.socketStart).toBe(true)
    expect(vi.getTimerCount()).toBe(0)
  })

  test('isn’t waited for for minutes while it opens', () => {
    openClient()
    vi.advanceTimersByTime(15000 + 2000)
    expect(lines).toHaveLength(2)
    expect(lines[0].close).toHaveBeenCalled()
  })
})

describe('a half-open connection', () => {
  /** A client whose service has sent pings after each of these delays, in seconds. */
  function pinged(...waits: number[]) {
    const client = openClient()
    line().open()
    for (const wait of waits) {
      vi.advanceTimersByTime(wait * 1000)
      line().brings({ type: 'ping' })
    }
    return client
  }

  test.each([
    ['two pings', [5, 30], 60],
    ['one ping, which tells no period', [5], 120],
    ['pings that were held up', [5, 30, 58, 2, 0], 116],
  ])('is replaced after two silent periods: %s', (_what, waits, seconds) => {
    const client = pinged(...waits)
    vi.advanceTimersByTime(seconds * 1000)
    line().brings({ type: 'notice' })
    vi.advanceTimersByTime(seconds * 1000)
    expect(client.socketStart).toBe(true)
    vi.advanceTimersByTime(5000)
    expect([client.socketStart, lines.length]).toEqual([false, 2])
  })

  test('is replaced on waking, though no timer ran during the sleep', () => {
    const client = pinged(5, 30)
    vi.setSystemTime(Date.now() + 59_000)
    client.checkSilence()
    expect(client.socketStart).toBe(true)
    vi.setSystemTime(Date.now() + 3000)
    client.checkSilence()
    expect(client.socketStart).toBe(false)
  })

  test('is replaced before its first ping, if the service pinged in an earlier run and hasn’t stopped', () => {
    const survives = (client: SocketClient) => {
      vi.advanceTimersByTime(122_000)
      vi.clearAllTimers()
      return client.socketStart
    }
    pinged(5)
    vi.clearAllTimers()
    expect([survives(pinged()), survives(pinged())]).toEqual([false, true])
  })

  test('is not suspected where the service never pings, and ever later where it has stopped', () => {
    const quiet = pinged()
    vi.advanceTimersByTime(3_600_000)
    expect(quiet.socketStart).toBe(true)

    pinged(5, 30)
    const lifetimes = [1, 2, 3].map(() => {
      const start = Date.now()
      vi.advanceTimersToNextTimer()
      const lifetime = Date.now() - start
      vi.advanceTimersToNextTimer()
      line().open()
      return lifetime / 1000
    })
    expect(lifetimes).toEqual([61, 61, 121])
  })
})
