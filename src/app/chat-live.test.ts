/*
 * Runs whole Apps against a running service, to check that messages, counters and read marks agree
 * between devices, also after a restart, a dropped connection or a refused login. `phone` loads
 * the modules anew for each device and returns once its login and message list are complete. The
 * tests then write on one device and wait until the others show the result. `running` is shared by
 * all phones of a test, and `ending` collects what closes them.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { startService } from '../../service/index.ts'
import { PASSWORD } from '../../service/seed/index.ts'

/**
 * The restart test assigns a new service here, so that `afterEach` closes the one that ran last.
 */
let running: Awaited<ReturnType<typeof startService>>
const ending: (() => void)[] = []

beforeEach(async () => {
  // Resetting modules doesn't clear the storage, so what an earlier test saved would still be
  // there.
  localStorage.clear()
  // Suppress the long warnings about plugins registered twice and connections to a stopped service.
  vi.spyOn(console, 'warn').mockReturnValue()
  vi.spyOn(process.stderr, 'write').mockReturnValue(true)
  running = await startService()
})
afterEach(async () => {
  // `splice(0)` also empties the list, so no phone is closed again after the next test. The phones
  // end before the service does.
  ending.splice(0).forEach((end) => end())
  await running.close()
})

/** Starts the whole App with its own store, like a separate phone, and signs in. */
async function phone(nick: string) {
  // The imports must follow this reset. Imported at the top of the file, the store and the clients
  // would be the same objects for every phone.
  vi.resetModules()
  const { $base } = await import('@/config/base')
  const { clock } = await import('@/runtime/clock')
  const { http } = await import('@/lib/http')
  const { api } = await import('@/lib/api')
  const { events } = await import('@/runtime/events')
  const { $uStore, state } = await import('@/store')
  const { openApp } = await import('./testing')
  // Make timers run 50 times as fast.
  const { setTimeout: wait } = globalThis
  // Only timers set through `clock` are shortened, for example from 5000 ms to 100. The tests' own
  // pauses and `waitFor` keep real time.
  vi.spyOn(clock, 'setTimeout').mockImplementation((fn, ms) => wait(fn, ms / 50))
  Object.assign($base, {
    baseUrl: running.url,
    socketUrl: running.socketUrl,
    apiservice: `${running.url}/api/Base/index`,
  })
  http.setConfig({ baseUrl: `${running.url}/api` })

  const { app, close } = openApp({ sendAudio: vi.fn(), createPushMessage: vi.fn(async () => undefined) })
  const badge = vi.fn()
  // Hiding the dot counts as 0, so `badge()` gives the latest count, or undefined before the first
  // event.
  events.on('show-tabbar-dot', (_tab, count) => badge(count))
  events.on('hidden-tabbar-dot', () => badge(0))
  ending.push(() => {
    app.$socket.socketRepeat(false)
    app.$socket.close()
    close()
  })
  $uStore('vuex_user', { ...state.vuex_user, username: nick, pwd: PASSWORD })
  app.$socket.socketinit()
  await vi.waitFor(() => expect(state.vuex_device.clientid).not.toBe(''))
  await app.pwdLogin(nick, PASSWORD)
  // Both values are compared in one expectation, so they must hold at the same moment: the login
  // belongs to the current connection, and conversations have loaded.
  await vi.waitFor(() =>
    expect([state.vuex_user.clientid, state.vuex_msglist.length > 0]).toEqual([
      state.vuex_device.clientid,
      true,
    ]),
  )

  const find = (id: string) => state.vuex_msglist.find((entry) => entry.id === id)
  return {
    app,
    api,
    state,
    code: String(state.vuex_user.userInfo?.uniquecode),
    find,
    badge: () => badge.mock.lastCall?.[0],
    write(content: string, record: object | undefined) {
      // Spreading turns a record that wasn't found into `{}`, so a failed lookup ends in the error
      // below, which names the message.
      const to = app.getChatTo({ ...record })
      if (!to) throw new Error(`Nobody to write "${content}" to`)
      return app.chatSend({ ...state.vuex_chat.mine, content }, to)
    },
  }
}

test('two people write to each other: list, counters, badge, groups and what was read', async () => {
  const teacher = await phone('teacher')
  // This is a second device of the same person, which must follow what is received and read on the
  // first.
  const tablet = await phone('teacher')
  const office = await phone('office')
  // The counters needn't start at 0, so later checks are relative to these.
  const before = { num: Number(teacher.find(office.code)?.num), badge: teacher.badge() }

  const colleague = office.state.vuex_contact.mems?.find(({ fromid }) => fromid === teacher.code)
  await office.write('监考表好了', colleague)
  await office.write('img[/uploads/a.png]', colleague)
  const received = { num: before.num + 2, content: '[图片]', username: '许文博' }
  await vi.waitFor(() => expect(teacher.find(office.code)).toMatchObject(received))
  expect(teacher.badge()).toBe(before.badge + 2)
  await vi.waitFor(() => expect(office.find(teacher.code)).toMatchObject({ num: 0, content: '[图片]' }))

  // Only a department's head may post notices to it.
  running.service.school.departments.find(({ fromid }) => fromid === 'dep2')!.headercode = teacher.code
  const department = teacher.state.vuex_group.find(({ fromid }) => fromid === 'dep2')
  await teacher.write('notice[下午 三点开会]', department)
  await vi.waitFor(() => expect(office.find('dep2')).toMatchObject({ num: 1, notice: 1, content: '[通知]' }))
  // Conversations whose id starts with 'sch' are left aside, so 'dep2' need only be first among
  // the others.
  const newest = office.state.vuex_msglist.filter(({ id }) => !String(id).startsWith('sch'))[0]
  expect(newest?.id).toBe('dep2')

  await vi.waitFor(() => expect(tablet.find(office.code)).toMatchObject(received))
  await teacher.api.setChatRead({ mid: teacher.code, sid: office.code, cid: teacher.find(office.code)?.cid })
  await vi.waitFor(() => expect(tablet.find(office.code)?.num).toBe(0))
  // Reading clears the old unread messages as well as the two new ones. From a badge of 5 with 1
  // unread here, it rises to 7 and then falls by 3 to 4, which is 5 - 1.
  expect(tablet.badge()).toBe(before.badge - before.num)
}, 30000)

test('a service that restarts in the middle loses and doubles nothing, and the lists agree afterwards', async () => {
  const teacher = await phone('teacher')
  const office = await phone('office')
  const before = Number(teacher.find(office.code)?.num)
  const colleague = { fromid: teacher.code, username: '林晓琳' }
  const numbers = Array.from({ length: 60 }, (_, index) => `第${index + 1}条`)
  for (const [index, content] of numbers.entries()) {
    // The write isn't awaited, as later messages must be written while earlier ones still wait.
    // Rejections are dropped because the service's own record decides below what arrived.
    void office.write(content, colleague).catch(() => undefined)
    if (index === 20) await vi.waitFor(() => expect(teacher.find(office.code)?.num).toBeGreaterThan(before))
    if (index === 30) await running.close()
    // Messages 32 to 46 are written while the service is down. It returns on the same port, where
    // the phones look for it, and with the same `school`, which holds the messages filed so far.
    if (index === 45) running = await startService({ port: running.port, school: running.service.school })
    if (index > 30) await new Promise((resolve) => setTimeout(resolve, 5))
  }
  await vi.waitFor(() => expect(office.app.$socket.unechoed).toEqual([]))
  const filed = running.service.school.chat.messages.filter(
    ({ send, content }) => send === office.code && numbers.includes(content),
  )
  // Comparing the whole list checks loss, repetition and order at once: a message filed twice
  // would make 61 entries.
  expect(filed.map(({ content }) => content)).toEqual(numbers)
  await vi.waitFor(() => {
    expect(teacher.find(office.code)).toMatchObject({ num: before + 60, content: '第60条' })
    expect(office.find(teacher.code)).toMatchObject({ content: '第60条' })
  })
}, 30000)

test('on a slow line, where the login overtakes the request that vouches for it, messages still come', async () => {
  const { state } = await phone('teacher')
  const { clientid } = state.vuex_device
  Object.assign(running.service.live, { loginPatience: 20 })
  running.service.delay = 300
  running.service.live.drop()
  // The old id must be gone first. Otherwise the second check could pass at once, with the two
  // equal ids from before the drop.
  await vi.waitFor(() => {
    expect(state.vuex_device.clientid).not.toBe(clientid)
    expect(state.vuex_user.clientid).toBe(state.vuex_device.clientid)
  })
}, 30000)

test('after a login that was refused while requests failed, messages come again', async () => {
  const teacher = await phone('teacher')
  const { service } = running
  Object.assign(service.live, { loginPatience: 20 })
  // While `vouch` does nothing, the login after the drop can't succeed. The error must have shown
  // before the method is restored, and the App then has to recover without help from the test.
  const vouch = vi.spyOn(service.live, 'vouch').mockReturnValue()
  service.live.drop()
  await vi.waitFor(() => expect(teacher.app.neterrMsg).toBe('通信服务器异常,重连中...'))
  vouch.mockRestore()
  await vi.waitFor(() => expect(teacher.app.neterrMsg).toBe(''))
  const office = await phone('office')
  await office.write('听得到吗', { fromid: teacher.code, username: '林晓琳' })
  await vi.waitFor(() => expect(teacher.find(office.code)?.content).toBe('听得到吗'))
}, 40000)
