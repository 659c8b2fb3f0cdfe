/*
 * Puts a running service through broken-off uploads, callers without a login, sign-outs and
 * requests from other origins, and checks what still gets through. The cases work on `demo`: its
 * devices exchange frames over sockets, while `demo.as` sends HTTP requests as a member, and the
 * two meet where a request names a connection by `clientid`. Where silence is expected, a case
 * first waits on the sending device, so that the frame has been handled before the receiver's
 * record is read. The last two cases put a Vite dev server in front of a service.
 */
import { pbkdf2 } from 'node:crypto'
// @vitest-environment node
import { once } from 'node:events'
import { readdir } from 'node:fs/promises'
import { createServer as createService, type IncomingMessage } from 'node:http'
import { connect, type AddressInfo } from 'node:net'
import { Readable } from 'node:stream'
import { promisify } from 'node:util'
import { createServer } from 'vite'
import { expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { schoolService } from '../index.ts'
import { PASSWORD, SAMPLES } from './index.ts'
import { useService } from './testing.ts'

const demo = useService()

/**
 * Looks the code up by account name, so the cases can address members in frames and letters
 * without codes written out here.
 */
const codeOf = (account: string) => demo.member(account).uniquecode

// An unhandled error of the stream would end the process, and so fail the test run.
test('an upload of a refused type that breaks off leaves the service standing', async () => {
  // `resume` discards the reply. Without a reader the socket would not reach its end, and the
  // `close` awaited below might not come.
  const socket = connect(demo.running.port, '127.0.0.1').resume()
  // The header announces 9000 bytes, but `end` closes the sending side after a fraction of them,
  // in the middle of the `.exe` file's part.
  socket.end(
    'POST /api/Base/upload HTTP/1.1\r\nhost: localhost\r\ncontent-length: 9000\r\n' +
      'content-type: multipart/form-data; boundary=x\r\n\r\n' +
      '--x\r\ncontent-disposition: form-data; name="file"; filename="a.exe"\r\n\r\nhalf',
  )
  // The later upload must start after the broken one is over; its status 200 then shows that the
  // process still answers.
  await once(socket, 'close')
  expect((await demo.as('teacher').upload('a.txt', 'whole')).status).toBe(200)
})

test('uploads that break off before the file’s first byte leave no file behind', async () => {
  const { uploads } = demo.running.service
  const headers = { 'content-type': 'multipart/form-data; boundary=x' }
  async function* cutOff() {
    // The parser keeps the last byte, as it may be the start of a boundary.
    yield '--x\r\ncontent-disposition: form-data; name="file"; filename="a.jpg"\r\n\r\n\r'
    // Thrown when the reader asks for a second chunk: the part's header has been parsed by then,
    // but no byte of the file has been passed on.
    throw new Error('aborted')
  }
  // A stream with `headers` is as much of a request as `receive` needs here. A stream can be read
  // just once, so the eight uploads below get one each.
  const request = () => Object.assign(Readable.from(cutOff()), { headers }) as IncomingMessage
  // Keep Node's worker threads busy, so that opening a file has to wait.
  const load = Array.from({ length: 8 }, () => promisify(pbkdf2)('', '', 50_000, 32, 'sha256'))
  // `Promise.all` rejects with the first failure, so getting past this line also shows that
  // `receive` resolves for a stream that broke off. The folder is read after the last upload has
  // settled.
  await Promise.all([...load, ...load.map(() => uploads.receive(request(), true))])
  expect(await readdir(uploads.folder)).toEqual([])
})

test('without a login one learns whether a known connection is there, but nothing about members', async () => {
  const [teacher, stranger] = [await demo.connect('teacher'), await demo.connect()]
  stranger.send('online', `${codeOf('teacher')},${teacher.id}`)
  // The teacher is connected, yet the code gets '', the same answer a signed-in device gets for an
  // id that doesn't exist. The connection's id is answered with its kind.
  expect(await stranger.hears('online')).toEqual({ [codeOf('teacher')]: '', [teacher.id]: 'phone' })
})

test('a device is called by its kind without a login too, once it has named it', async () => {
  const [teacher, stranger] = [await demo.connect('teacher'), await demo.connect()]
  teacher.send('online', stranger.id)
  expect(await teacher.hears('online')).toEqual({ [stranger.id]: 'device' })
  await stranger.heard('hello')
  teacher.send('online', stranger.id)
  // Asks for the second reply, as the first one, with 'device', is still in the record and would
  // be returned at once.
  expect(await teacher.hears('online', 2)).toEqual({ [stranger.id]: 'phone' })
})

test('a logged-out connection is no terminal: it takes commands from its own member alone', async () => {
  const [phone, pad] = [await demo.connect('teacher'), await demo.connect('teacher')]
  const student = await demo.connect('student')
  phone.send('logout')
  await phone.hears('logout')
  // `mid` is the id of the connection, not the member's code, so the command still has an address
  // after the logout.
  const command = { mid: phone.id, type: 'cmdMessage', data: { cmd: 'classover' } }

  // The student's command must have been handled before the phone's empty record means anything,
  // so the student is waited for first.
  student.send('cmd', command)
  await student.heard('cmdMessage')
  expect(await phone.heard('cmdMessage')).toEqual([])
  pad.send('cmd', command)
  expect(await phone.hears('cmdMessage')).toEqual({ cmd: 'classover' })
})

test('a terminal takes files and sign-ins from anybody, and everything else from staff', async () => {
  const [teacher, student, newcomer, terminal] = await Promise.all(
    ['teacher', 'student', 'newcomer', ''].map((account) => demo.connect(account)),
  )
  // `clientid` names the sending device. The student sends this command to a terminal on which
  // nobody has signed in.
  const file = { action: 'sendfile', clientid: student.id, data: { link: [] } }
  const lessonOver = { cmd: 'classover' }
  // The app also accepts commands as JSON text.
  const refused = [
    lessonOver,
    'upgrade',
    JSON.stringify(lessonOver),
    { ...file, ...lessonOver },
    { action: 'off' },
  ]
  // Sends one command to the terminal, by default from the student. The fourth entry of `refused`
  // joins a permitted `sendfile` with a `cmd`, which shows that the permitted action doesn't carry
  // the other one along.
  const send = (data: unknown, from = student) =>
    from.send('cmd', { mid: terminal.id, type: 'cmdMessage', data })
  for (const data of [...refused, file, { username: codeOf('student'), pwd: '' }]) send(data)
  await student.heard('online')
  send(lessonOver, newcomer)
  await newcomer.heard('online')
  // Anybody who knows the terminal's id could put it into a request.
  await demo.as('student').get('/Base/index', { clientid: terminal.id })
  // Sent last, after the student and the newcomer have been waited for, so its arrival closes the
  // list to be compared.
  send(lessonOver, teacher)
  expect(await terminal.hears('cmdMessage', 3)).toEqual(lessonOver)
  // Nine commands went out: seven from the student, one from the newcomer, one from the teacher.
  // The exact list shows that three arrived, in the order they were sent.
  expect(await terminal.heard('cmdMessage')).toEqual([
    file,
    { username: codeOf('student'), pwd: '' },
    lessonOver,
  ])
})

test('a sign-out ends its token alone, and the next login there needs a new one', async () => {
  const [phone, tab, pad] = [await demo.connect(), await demo.connect(), await demo.connect('teacher')]
  // Two separate sign-ins of one member. `own` names `tab` and `phone` in its requests and `other`
  // names neither, so the phone's logout ends the first and leaves the second.
  const [own, other] = [demo.as('teacher'), demo.as('teacher')]
  await own.get('/Base/index', { clientid: tab.id })
  // As the app does when it is next started.
  const account = { nick: 'teacher', pwd: PASSWORD, port: 'school' }
  await own.get('/Unit.Member/pwdLogin', { ...account, clientid: phone.id })
  phone.send('login', { mid: codeOf('teacher') })
  await phone.hears('login')
  // Without patience, a login that no valid sign-in backs is refused at once instead of waiting
  // for a request to confirm it.
  demo.running.service.live.loginPatience = 0
  phone.send('logout')
  await phone.hears('logout')
  for (const device of [phone, tab]) {
    device.send('login', { mid: codeOf('teacher') })
    expect(await device.heard('loginerror')).toEqual(['error'])
  }
  expect((await own.get('/Soft.Bug/index')).status).toBe('102')
  expect((await other.get('/Soft.Bug/index')).status).toBe(200)
  // The pad signed in by itself, so it stays, and the list it is sent no longer has the phone.
  expect(await pad.heard('logout')).toEqual([{ [pad.id]: 'phone' }])

  // A request with a new token names the phone again, and the same login frame that was refused
  // above is accepted.
  await demo.as('teacher').get('/Base/index', { clientid: phone.id })
  phone.send('login', { mid: codeOf('teacher') })
  await phone.hears('login', 2)
})

test('a sign-in outlasts the sign-out before it, also when that had to wait', async () => {
  const phone = await demo.connect()
  // No request has confirmed this login yet, so the following messages wait.
  phone.send('login', { mid: codeOf('teacher') })
  phone.send('logout')
  // Frames of one socket arrive in order, so the pong proves that the service has received the
  // login and the logout before the sign-in below begins.
  phone.socket.ping()
  await once(phone.socket, 'pong')
  const { token } = await demo.signIn('teacher', { clientid: phone.id })
  await phone.hears('login')
  await phone.heard('online')
  // The waiting logout is handled after the new sign-in exists. Had it ended that one too, the
  // list would be empty.
  expect([...demo.school.sessions.keys()]).toEqual([token])
})

test('whoever signs in on a device ends the sign-in of the member before', async () => {
  const phone = await demo.connect('teacher')
  await demo.as('office').get('/Base/index', { clientid: phone.id })
  phone.send('login', { mid: codeOf('office') })
  await phone.hears('login', 2)
  expect([...demo.school.sessions.values()].map(({ member }) => member.nick)).toEqual(['office'])
})

test('a deleted account sends nothing more', async () => {
  const [leader, teacher] = [await demo.connect('leader'), await demo.connect('teacher')]
  const { mem_id, uniquecode } = demo.member('leader')
  await demo.as('leader').post('/Unit.Member/delete', { mem_ids: mem_id })
  leader.send('chat', { mine: { id: uniquecode, content: '还在吗' }, to: { id: codeOf('teacher') } })
  // Waits until the leader's frame has been dealt with; otherwise the teacher's empty record could
  // merely be early.
  await leader.heard('chat')
  expect(await teacher.heard('chat')).toEqual([])
})

test('the service heads a system message, whatever title its writer sends', async () => {
  const letter = {
    receive: codeOf('parent'),
    remark: '明天放假',
    title: '教务处通知',
    send: codeOf('office'),
  }
  await demo.as('student').post('/Message/add', letter)
  // Both claims of the letter are replaced: the title is built from the student's name, and `send`
  // becomes the student's code instead of the office's.
  expect(demo.school.notices.at(-1)).toMatchObject({ title: '陆子墨的消息', send: codeOf('student') })
})

test('a system message to a list with an unknown receiver goes to nobody', async () => {
  // One receiver exists and `usr0` doesn't. The unchanged count shows that the letter isn't
  // delivered in part.
  const before = demo.school.notices.length
  const letter = { receive: `${codeOf('teacher')},usr0`, remark: '请到教务处' }
  expect((await demo.as('office').post('/Message/add', letter)).msg).toBe('接收人不存在')
  expect(demo.school.notices).toHaveLength(before)
})

test.each([
  ['capacitor://localhost', 'GET', 'capacitor://localhost'],
  ['https://localhost', 'OPTIONS', 'https://localhost'],
  ['https://elsewhere.example', 'GET', null],
])('files are open to the app’s own origins only: %s, %s', async (origin, method, allowed) => {
  const { ok, headers } = await fetch(demo.running.url + SAMPLES.pdf, { method, headers: { origin } })
  // A foreign origin gets the file as well, but no header that lets its pages read it. `Vary` is
  // there in the three cases, so that a cache doesn't hand one origin's answer to another.
  expect([ok, headers.get('access-control-allow-origin'), headers.get('vary')]).toEqual([
    true,
    allowed,
    'Origin',
  ])
})

test('an iPhone’s shell may ask the school behind the dev server', async () => {
  const server = await createServer({
    configFile: false,
    logLevel: 'silent',
    optimizeDeps: { noDiscovery: true },
    plugins: [schoolService(demo.running.service)],
    server: { host: '127.0.0.1', port: 0, watch: null },
  })
  await server.listen()
  const headers = { origin: 'capacitor://localhost', 'access-control-request-headers': 'authorization' }
  // The address is known once the server listens, and it ends in a slash, so the path starts
  // without one.
  const address = `${server.resolvedUrls?.local[0]}api/Base/index`
  const reply = await fetch(address, { method: 'OPTIONS', headers })
  await server.close()
  expect(reply.headers.get('access-control-allow-origin')).toBe('capacitor://localhost')
})

test('a school’s own service that refuses other origins answers through the dev server', async () => {
  const asked: string[] = []
  // `push` returns the new length, so `note` also yields a number, which serves as the body of a
  // reply and as the reason of the 403.
  const note = ({ url, headers }: IncomingMessage) => asked.push(`${url} ${headers.host} ${headers.origin}`)
  const own = createService((request, response) => response.end(String(note(request))))
  own.on('upgrade', (request, socket) => socket.end(`HTTP/1.1 403 ${note(request)}\r\n\r\n`))
  await once(own.listen(0, '127.0.0.1'), 'listening')
  const host = `127.0.0.1:${(own.address() as AddressInfo).port}`
  // Set before `schoolService()` is called without a service of its own. The address has a path,
  // which has to reappear in front of the forwarded ones.
  vi.stubEnv('VITE_SERVICE_URL', `http://${host}/school`)
  const server = await createServer({
    configFile: false,
    logLevel: 'silent',
    optimizeDeps: { noDiscovery: true },
    plugins: [schoolService()],
    server: { host: '127.0.0.1', port: 0, watch: null },
  })
  await server.listen()
  const address = server.resolvedUrls?.local[0] ?? ''
  // An origin has no slash at its end, unlike the address.
  const headers = { origin: address.slice(0, -1) }
  for (const path of ['api/Base/upload', 'agreement/oaapp.html', 'control/reset']) {
    await fetch(address + path, { method: 'POST', headers })
  }
  await once(new WebSocket(`${address}socket`, { headers }), 'error')
  await server.close()
  own.close()
  vi.unstubAllEnvs()
  const paths = ['api/Base/upload', 'agreement/oaapp.html', 'socket']
  // `control/reset` was posted too but isn't in the list, so it didn't reach the service. Host and
  // origin are those of the service itself, although the requests carried the dev server's origin.
  expect(asked).toEqual(paths.map((path) => `/school/${path} ${host} http://${host}`))
})
