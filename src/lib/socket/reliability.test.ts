/*
 * Tests that chat messages survive broken connections and a stopped service, each stored once and
 * in order. Every test gets a new service with a TCP relay in front of it. The clients under test
 * connect through the relay, which can cut all its connections at once, while the listener
 * connects to the service directly. What tests register in `ending` runs first afterwards, before
 * the relay and the service close.
 */
import { connect, createServer, type AddressInfo, type Socket } from 'node:net'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { WebSocket as Peer } from 'ws'
import { clock, type Clock } from '@/runtime/clock'
import { events } from '@/runtime/events'
import { storage } from '@/runtime/storage'
import { openSession } from '../../../service/core/sessions.ts'
import { startService } from '../../../service/index.ts'
import { SocketClient } from '../socket'
import { isRecord } from '../utils'

/** A clock that makes reconnecting take milliseconds instead of seconds. */
const hastyClock: Clock = { ...clock, setTimeout: (fn, ms) => clock.setTimeout(fn, ms / 200) }

/** A server on a bad network, which interrupts all connections while messages are being transferred. */
async function badNetwork(port: number) {
  const ends = new Set<Socket>()
  const server = createServer((near) => {
    const far = connect(port, '127.0.0.1')
    for (const [end, other] of [
      [near, far],
      [far, near],
    ]) {
      ends.add(end)
      // A cut connection, or a connect while the service is stopped, can raise an error here,
      // which Node would throw if nothing listened for it. The close that follows takes the other
      // end down too.
      end.on('error', () => undefined)
      end.on('close', () => {
        ends.delete(end)
        other.destroy()
      })
      end.pipe(other)
    }
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const breakDown = () => ends.forEach((end) => end.destroy())
  const { port: ownPort } = server.address() as AddressInfo
  return { url: `ws://127.0.0.1:${ownPort}/socket`, breakDown, close: () => (breakDown(), server.close()) }
}

/** A random generator with a fixed seed, so that every run fails at the same places. */
function dice(seed: number): () => number {
  // The product stays below 2 ** 53, so it is exact. A seed of 7 becomes 117649, which gives about
  // 0.00005; a seed of 0 would give 0 for ever.
  return () => (seed = (seed * 16807) % 2147483647) / 2147483647
}

let running: Awaited<ReturnType<typeof startService>>
let network: Awaited<ReturnType<typeof badNetwork>>
const ending: (() => void)[] = []

beforeEach(async () => {
  localStorage.clear()
  running = await startService()
  network = await badNetwork(running.port)
})
afterEach(async () => {
  // `splice(0)` empties the list while handing out its functions, so the next test doesn't run
  // them again.
  ending.splice(0).forEach((end) => end())
  network.close()
  await running.close()
})

const person = (nick: string) => running.service.school.members.find((member) => member.nick === nick)!
const vouch = (clientid: unknown, nick: string) =>
  running.service.live.vouch(String(clientid), openSession(running.service.school, person(nick)))

/** A client that logs in on every connection, like the app of a signed-in member. */
function phone(nick: string): SocketClient {
  const client = new SocketClient(network.url, null, 10, 0, hastyClock)
  client.onmessage((frame) => {
    if (!isRecord(frame) || frame.type !== 'hello') return
    vouch(frame.fromclient, nick)
    void client.login({ mid: person(nick).uniquecode, clientid: frame.fromclient })
  })
  client.socketinit()
  ending.push(() => {
    client.socketRepeat(false)
    client.close()
  })
  return client
}

/** Collects the messages that arrive at somebody with a good connection. */
async function listener(nick: string): Promise<string[]> {
  const heard: string[] = []
  const peer = new Peer(running.socketUrl)
  ending.push(() => peer.terminate())
  // Returning only after the login answer keeps early messages from being missed. The handler
  // stays on and goes on filling the returned array.
  await new Promise<void>((resolve) =>
    peer.on('message', (raw) => {
      const { type, data, fromclient } = JSON.parse(String(raw))
      if (type === 'chat') heard.push(data.content)
      if (type === 'login') resolve()
      if (type !== 'hello') return
      vouch(fromclient, nick)
      peer.send(JSON.stringify({ type: 'login', data: { mid: person(nick).uniquecode } }))
    }),
  )
  return heard
}

/**
 * The `uuid` comes from the content, so different texts never share one, and its prefix lets
 * `filed` pick out the messages written here.
 */
const write = (content: string) => ({
  mine: { id: person('parent').uniquecode, uuid: `id ${content}`, content },
  to: { id: person('teacher').uniquecode },
})
const filed = () =>
  running.service.school.chat.messages
    .filter(({ uuid }) => uuid.startsWith('id '))
    .map(({ content }) => content)
const unsent = () => storage.keys().filter((key) => key.startsWith('unsent'))
const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))
const numbers = Array.from({ length: 200 }, (_, index) => `第${index + 1}条`)

test('200 messages over a connection that breaks 20 times arrive once each and in order', async () => {
  const breaks = vi.fn()
  ending.push(events.on('socketClose', breaks))
  const heard = await listener('teacher')
  const client = phone('parent')
  const random = dice(7)
  for (const [index, content] of numbers.entries()) {
    void client.chat(write(content))
    // True for 4, 14 and so on up to 194, so 20 times. Waiting for the connection first makes sure
    // there is one to break, and the random pause varies the point at which it breaks.
    if (index % 10 === 4) {
      await vi.waitFor(() => expect(client.socketStart).toBe(true), { interval: 1 })
      await pause(random() * 15)
      network.breakDown()
    }
    if (random() < 0.5) await pause(random() * 10)
  }
  // A refused message would keep its key in storage, so an empty list also shows that none was
  // refused.
  await vi.waitFor(() => expect(unsent()).toEqual([]))
  expect(breaks.mock.calls.length).toBeGreaterThanOrEqual(20)
  expect(heard).toEqual(numbers)
  expect(filed()).toEqual(numbers)
}, 30000)

test('a service that stops in the middle and comes back loses and doubles nothing', async () => {
  const client = phone('parent')
  await vi.waitFor(() => expect(client.socketStart).toBe(true))
  for (const [index, content] of numbers.entries()) {
    void client.chat(write(content))
    // Some messages must be filed before the stop, or it wouldn't fall in the middle. The 99 after
    // index 100 are written while the service is down.
    if (index === 60) await vi.waitFor(() => expect(filed().length).toBeGreaterThan(0))
    if (index === 100) await running.close()
  }
  await pause(50)
  // The relay forwards to a fixed port, so the service must return on the same one. The old school
  // is passed on because it holds the messages filed so far.
  running = await startService({ port: running.port, school: running.service.school })
  await vi.waitFor(() => expect(unsent()).toEqual([]))
  expect(filed()).toEqual(numbers)
}, 30000)
