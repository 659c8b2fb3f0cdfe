/*
 * Checks that a setting chosen here survives failed requests, late replies and a change of member.
 * Before each test a fresh service starts, a teacher signs in and `getMsgList` brings the settings
 * planted in the service, so `workbench` begins as 'old'. The tests then call `saveConfig` and
 * compare the store with the service's own `settings`, which must end up equal.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { keptConfig, saveConfig } from '@/common/kept-config'
import { http } from '@/lib/http'
import { net } from '@/runtime/net'
import { $uStore, state } from '@/store'
import { startService } from '../../service/index.ts'
import { PASSWORD } from '../../service/seed/index.ts'
import { openApp } from './testing'

let running: Awaited<ReturnType<typeof startService>>
let opened: ReturnType<typeof openApp>
let mid: string

beforeEach(async () => {
  running = await startService()
  http.setConfig({ baseUrl: `${running.url}/api` })
  opened = openApp()
  $uStore('vuex_device.netStatus', 2)
  $uStore('vuex_user', { ...state.vuex_user, school: { id: 1 }, username: 'teacher', pwd: PASSWORD })
  await opened.app.pwdLogin('teacher', PASSWORD)
  mid = state.vuex_user.userInfo!.uniquecode!
  // Settings stored from another phone: the chat's and another screen's.
  running.service.school.settings.set(mid, { top: 'usr9', config: { workbench: 'old', departList: [1] } })
  await opened.app.getMsgList()
  expect(keptConfig('workbench')).toBe('old')
})
afterEach(async () => {
  opened.close()
  await running.close()
})

const onServer = () => running.service.school.settings.get(mid)
/**
 * Only `workbench` differs from the planted settings: saving one choice must keep `top` and
 * `departList`.
 */
const wanted = { top: 'usr9', config: { workbench: 'new', departList: [1] } }

/** Delays the replies to this request until the returned function is called. */
function holdAnswers(operation: string) {
  const request = net.request
  let letGo = () => {}
  const gate = new Promise<void>((resolve) => (letGo = resolve))
  vi.spyOn(net, 'request').mockImplementation(async (options) => {
    // The service answers before the wait begins, so a held reply keeps its old content. Requests
    // to other addresses pass at once, which lets a choice be saved meanwhile.
    const reply = await request(options)
    if (options.url.endsWith(operation)) await gate
    return reply
  })
  return letGo
}

// The steps are functions because `opened` is still unset when this table is built.
test.each([
  ['the next list', () => opened.app.getMsgList()],
  ['a silent sign-in', () => opened.app.pwdLogin('teacher', PASSWORD)],
  [
    'a sign-out and the way back in',
    () => {
      opened.app.resetUser('username')
      return opened.app.pwdLogin('teacher', PASSWORD)
    },
  ],
])('a choice made in a dead spot outlasts %s and reaches the service', async (_, comeBack) => {
  running.service.answer('POST /Chat/chatConfig', { httpStatus: 502, body: 'Bad Gateway', times: 1 })
  saveConfig('workbench', 'new')
  await vi.waitFor(() => expect(running.service.planned.size).toBe(0))
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(onServer()).toMatchObject({ config: { workbench: 'old' } })
  await comeBack()
  // The store must be right as soon as the step ends, while the service may get the choice a
  // little later.
  expect(state.vuex_user.config).toEqual(wanted)
  await vi.waitFor(() => expect(onServer()).toEqual(wanted))
})

test('a list that was written before a choice doesn’t undo it', async () => {
  const letGo = holdAnswers('/Chat/getMsgList')
  const coming = opened.app.getMsgList()
  // By now, the reply contains the old settings.
  await new Promise((resolve) => setTimeout(resolve, 50))
  saveConfig('workbench', 'new')
  // Once nothing is due, the list of unsent choices can't protect the new value from the old reply
  // released next.
  await vi.waitFor(() => expect(state.vuex_user.configdue).toEqual({}))
  letGo()
  await coming
  expect([state.vuex_user.config, onServer()]).toEqual([wanted, wanted])
})

test('of two quick choices the last one stays, and nobody else gets it', async () => {
  running.service.delay = 30
  saveConfig('workbench', 'first')
  saveConfig('workbench', 'new')
  await vi.waitFor(() => expect(onServer()).toEqual(wanted))
  running.service.delay = 0
  running.service.answer('POST /Chat/chatConfig', { httpStatus: 502, body: 'Bad Gateway', times: 1 })
  saveConfig('workbench', 'mine')
  // Nothing is awaited after `saveConfig`, so 'mine' is still unconfirmed when the other member
  // signs in. It must be dropped, not carried over to 'stu7'.
  opened.app.dealLoginInfo({ status: 200, token: 'B', data: { uniquecode: 'stu7' } })
  expect([keptConfig('workbench'), state.vuex_user.configdue]).toEqual([undefined, {}])
})
