/*
 * Runs `net` and `transfers` against a real local HTTP server, whose paths answer properly,
 * redirect, stall or cut the line. The requests pass through the same `exchange`, so the tests
 * look mainly at the reply it settles with: a status for a complete answer, only an `errMsg` for
 * anything else. The tests of slow answers share `sendPart`, by which the client's restarted
 * time-out makes the server send its next part. The network type is tested without the server, on
 * a replaced `navigator.connection`.
 */
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'
import { clock } from './clock'
import { net, type NetReply } from './net'
import { transfers, type Progress } from './net/transfers'

const anyOrigin = {
  'access-control-allow-origin': '*',
  'access-control-allow-headers': '*',
  'access-control-allow-methods': '*',
  'access-control-expose-headers': '*',
}

async function bodyOf(request: IncomingMessage): Promise<string> {
  const chunks: Buffer[] = []
  for await (const chunk of request) chunks.push(chunk)
  return Buffer.concat(chunks).toString()
}

/**
 * Keyed by path without the query. What a handler returns is ignored, so one that returns without
 * ending the response leaves the client waiting.
 */
const answers: Record<string, (request: IncomingMessage, response: ServerResponse) => unknown> = {
  async '/echo'(request, response) {
    const { method, url, headers } = request
    response.end(JSON.stringify({ method, url, type: headers['content-type'], body: await bodyOf(request) }))
  },
  '/page': (_request, response) => response.end('<h1>{"not": json</h1>'),
  '/refused': (_request, response) => response.writeHead(500).end('{"msg":"no"}'),
  '/moved': (_request, response) => response.writeHead(302, { location: '/page' }).end(),
  '/circle': (_request, response) => response.writeHead(302, { location: '/circle' }).end(),
  '/silent': () => undefined,
  '/dropped': (request) => request.socket.destroy(),
  '/half'(request, response) {
    // Announces 1000 bytes but cuts the line after 14. Those 14 are valid JSON, so a client that
    // ignored the length would take them for a whole reply. Destroying the socket in the callback
    // lets them leave first.
    response
      .writeHead(200, { 'content-length': 1000 })
      .write('{"status":200}', () => request.socket.destroy())
  },
  '/stalled': (_request, response) => response.writeHead(200, { 'content-length': 1000 }).write('begin'),
  '/slow'(_request, response) {
    response.writeHead(200, { 'content-length': 60 })
    let parts = 6
    // The sixth call writes the last ten of the 60 bytes and ends the response. A further call
    // finds `parts` at 0, makes it -1 and does nothing, so the response isn't ended twice.
    sendPart = () => {
      if (parts-- > 0) response.write('0123456789')
      if (!parts) response.end()
    }
    sendPart()
  },
}

/** Sends the next part of the slow answer. */
let sendPart = () => {}

/** Sends each part once the one before has restarted the time-out. A real one could end on a busy machine. */
function keepPace() {
  // `exchange` sets its first time-out before the request is sent. That call must find nothing to
  // send, nor the sender of an earlier test.
  sendPart = () => {}
  // The callback is dropped, so no time-out can fire while this mock is in place.
  vi.spyOn(clock, 'setTimeout').mockImplementation(() => (sendPart(), 0))
}

let server: Server
let address = ''

beforeAll(async () => {
  server = createServer((request, response) => {
    for (const [name, value] of Object.entries(anyOrigin)) response.setHeader(name, value)
    // Answers the preflight of a cross-origin request here, so that `/echo` reports only the real
    // request.
    if (request.method === 'OPTIONS') return response.end()
    return answers[new URL(request.url ?? '', 'http://x').pathname](request, response)
  })
  // Port 0 lets the system choose a free port, which is known only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})

afterAll(() => {
  // `/silent` and `/stalled` never end their responses, and `close` alone would leave those
  // connections open.
  server.closeAllConnections()
  server.close()
})

/**
 * Used with `toEqual`, this also shows that the reply has no status, data or header. Without a
 * reason it accepts any failure.
 */
const failed = (reason = '') => ({ errMsg: expect.stringContaining(`request:fail ${reason}`) })

describe('request', () => {
  it('puts the data where the method wants it', async () => {
    const echo = async (options: object) => (await net.request({ url: `${address}/echo`, ...options })).data

    // A space becomes `+`, `&` becomes `%26` and the array is sent as JSON, while undefined and
    // null are left out.
    expect(await echo({ data: { a: '张 &', b: [1, 2], none: undefined, nil: null } })).toMatchObject({
      method: 'GET',
      url: `/echo?a=${encodeURIComponent('张')}+%26&b=${encodeURIComponent('[1,2]')}`,
      body: '',
    })
    // The fragment is cut off before the data is added, and the existing `?` makes `&` the
    // separator.
    expect(await echo({ url: `${address}/echo?x=1#top`, data: { a: 1 } })).toMatchObject({
      url: '/echo?x=1&a=1',
    })
    expect(await echo({ method: 'post', data: { name: '张' } })).toMatchObject({
      method: 'POST',
      type: 'application/json;charset=UTF-8',
      body: '{"name":"张"}',
    })
    expect(
      await echo({
        method: 'POST',
        header: { 'Content-Type': 'application/x-www-form-urlencoded' },
        data: { a: 1, b: 'x y' },
      }),
    ).toMatchObject({ body: 'a=1&b=x+y' })
    expect(
      await echo({ method: 'POST', header: { 'content-type': 'text/plain' }, data: 'as it is' }),
    ).toMatchObject({
      type: 'text/plain',
      body: 'as it is',
    })
  })

  it('gives any complete answer with its status, and what is not JSON as text', async () => {
    expect(await net.request({ url: `${address}/refused` })).toMatchObject({
      statusCode: 500,
      data: { msg: 'no' },
      errMsg: 'request:ok',
    })
    // `fetch` follows the redirect itself, so the status is that of `/page`.
    expect(await net.request({ url: `${address}/moved` })).toMatchObject({
      statusCode: 200,
      data: '<h1>{"not": json</h1>',
    })
    const text = await net.request({ url: `${address}/refused`, responseType: 'text' })
    expect(text.data).toBe('{"msg":"no"}')
  })

  it('fails without a status when no whole answer came', async () => {
    // These fail at different stages: some before anything is sent, as with a header value outside
    // Latin-1, `/half` in the middle of the body, and `/circle` when `fetch` gives up following
    // redirects.
    const cases: [string, object?][] = [
      ['http://127.0.0.1:1/'],
      ['http://'],
      [`${address}/dropped`],
      [`${address}/half`],
      [`${address}/circle`],
      [`${address}/echo`, { header: { 'x-name': '张' } }],
    ]
    for (const [url, options] of cases) {
      const reply = await net.request({ url, ...options })
      expect(reply, url).toEqual(failed())
    }
    // `JSON.stringify` throws on an object that contains itself. This happens inside the exchange,
    // so it too becomes a reply instead of a rejection.
    const circle: Record<string, unknown> = {}
    circle.self = circle
    expect(await net.request({ url: `${address}/echo`, method: 'POST', data: circle })).toEqual(failed())
  })

  it('goes on while something arrives, however slowly', async () => {
    keepPace()
    const reply = await net.request({ url: `${address}/slow`, responseType: 'text' })
    expect(reply).toMatchObject({ statusCode: 200, data: '0123456789'.repeat(6) })
  })

  it('ends at its time-out and at an abort, also in the middle of an answer', async () => {
    // The first path sends not even headers, the second sends headers and 5 of 1000 bytes, so both
    // waiting for the response and reading its body are interrupted.
    for (const path of ['/silent', '/stalled']) {
      expect(await net.request({ url: address + path, timeout: 60 })).toEqual(failed('timeout'))
      const abort = new AbortController()
      setTimeout(() => abort.abort(), 60)
      expect(await net.request({ url: address + path, signal: abort.signal })).toEqual(failed('abort'))
      // The signal is already aborted and fires no second event, so `request` has to check it
      // before it listens.
      expect(await net.request({ url: address + path, signal: abort.signal })).toEqual(failed('abort'))
    }
  })
})

describe('upload', () => {
  it('sends the fields and then the file, and gives the answer as text', async () => {
    const file = new Blob(['content'], { type: 'text/plain' })
    const reply = await transfers.upload({
      url: `${address}/echo`,
      file,
      fileName: '作业.txt',
      header: { 'Content-Type': 'multipart/form-data', authorization: 'me' },
      formData: { school_id: 7, mid: '', gone: undefined },
    }).done

    expect(reply.statusCode).toBe(200)
    const { type, body } = JSON.parse(String(reply.data))
    expect(type).toMatch(/^multipart\/form-data; ?boundary=/)
    // `[^]` also matches line breaks. The pattern fixes the order, fields before file, and shows
    // that an empty value is still sent.
    expect(body).toMatch(
      /name="school_id"\r\n\r\n7\r\n[^]*name="mid"[^]*name="file"; filename="作业.txt"[^]*content/,
    )
    expect(body).not.toContain('gone')
  })

  it('settles when the file is missing, the line drops, nothing answers or it is stopped', async () => {
    const start = (path: string, file: Blob | string, timeout?: number) =>
      transfers.upload({ url: address + path, file, timeout })
    const file = new Blob(['content'])
    // The address is looked up inside the exchange, so a failed lookup becomes a reply.
    expect(await start('/echo', 'blob:nodedata:gone#/a.txt').done).toEqual(failed())
    expect(await start('/dropped', file).done).toEqual(failed())
    expect(await start('/silent', file, 60).done).toEqual(failed('timeout'))
    const stopped = start('/silent', file)
    // With a Blob, `upload` gets as far as `xhr.send` before it returns, so this abort meets a
    // request already under way.
    stopped.abort()
    expect(await stopped.done).toEqual(failed('abort'))
  })
})

describe('download', () => {
  it('reports progress, and a slow line is no time-out while something arrives', async () => {
    keepPace()
    const seen: Progress[] = []
    const reply = await transfers.download({ url: `${address}/slow` }, (event) => seen.push(event)).done
    expect(await reply.blob?.text()).toBe('0123456789'.repeat(6))
    expect(reply).toMatchObject({ statusCode: 200, header: { 'content-length': '60' } })
    expect(seen.length).toBeGreaterThan(2)
    // 10 of 60 bytes are 16.67 percent, rounded down to 16.
    expect(seen[0]).toEqual({ progress: 16, received: 10, total: 60 })
    expect(seen.at(-1)).toEqual({ progress: 100, received: 60, total: 60 })
  })

  it('gives a file only when it is whole and the status is 200', async () => {
    const refused = await transfers.download({ url: `${address}/refused` }).done
    expect(refused.statusCode).toBe(500)
    // The body of an error page is dropped, not passed on as the file.
    expect(refused).not.toHaveProperty('blob')
    expect(await transfers.download({ url: `${address}/half` }).done).toEqual(failed())
    expect(await transfers.download({ url: `${address}/stalled`, timeout: 60 }).done).toEqual(
      failed('timeout'),
    )
  })

  it('says no more once it is stopped', async () => {
    keepPace()
    const onProgress = vi.fn<(progress: Progress) => void>()
    const transfer = transfers.download({ url: `${address}/slow` }, onProgress)
    // Set only now because it needs `transfer`; no progress event can come before this code first
    // awaits. By the time it aborts, the restarted time-out has already asked the server for the
    // second part.
    onProgress.mockImplementation(() => transfer.abort())
    const reply: NetReply = await transfer.done
    expect(reply).toEqual(failed('abort'))
    // Leaves time for that part to arrive, which must not be reported.
    await new Promise((resolve) => setTimeout(resolve, 250))
    expect(onProgress).toHaveBeenCalledTimes(1)
  })
})

describe('network type', () => {
  it('reports each change once', async () => {
    const connection = Object.assign(new EventTarget(), { type: 'wifi', effectiveType: '4g' })
    const online = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(true)
    // Must come before `onNetworkChange`, which looks up the connection once and notes the current
    // type. `configurable` allows the removal at the end.
    Object.defineProperty(navigator, 'connection', { value: connection, configurable: true })
    const onChange = vi.fn()
    const stop = net.onNetworkChange(onChange)
    expect(await net.networkType()).toBe('wifi')

    // The type is still `wifi`, as when only the speed changes, so nothing is reported.
    connection.dispatchEvent(new Event('change'))
    expect(onChange).not.toHaveBeenCalled()
    connection.type = 'cellular'
    connection.dispatchEvent(new Event('change'))
    // For a cellular connection the report gives `effectiveType`.
    expect(onChange).toHaveBeenLastCalledWith({ isConnected: true, networkType: '4g' })
    // Being offline outweighs the connection, which still says `cellular`.
    online.mockReturnValue(false)
    window.dispatchEvent(new Event('offline'))
    expect(onChange).toHaveBeenLastCalledWith({ isConnected: false, networkType: 'none' })
    stop()
    online.mockReturnValue(true)
    // The type would now change from `none` back to `4g`, so a listener left behind would make a
    // third call.
    window.dispatchEvent(new Event('online'))
    expect(onChange).toHaveBeenCalledTimes(2)
    Reflect.deleteProperty(navigator, 'connection')
  })
})
