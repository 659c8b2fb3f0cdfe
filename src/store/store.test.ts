/*
 * Checks the store by starting it repeatedly on the same storage and comparing its reactive state
 * with what was stored. Each start loads the store's modules anew, so memory begins with the
 * defaults, while localStorage and the two maps for secrets and files carry over until the next
 * test. Stores from earlier starts stay alive, so several of them in one test act like browser
 * tabs that share a storage.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { watchEffect } from 'vue'
import { withoutRoom } from '@/runtime/storage.fixture'

/**
 * Parses the separate entry of one store key. A missing entry gives null instead of an error.
 */
const kept = (key: string) => JSON.parse(localStorage.getItem(`lifeData.${key}`) ?? 'null')

/** The phone's secure storage, which survives restarts of the app within a test. */
const vault = vi.hoisted(() => new Map<string, string>())
// Vitest moves mocks above the imports, so the maps that they use must come from vi.hoisted.
vi.mock('@/runtime/credentials', () => ({
  credentials: {
    // Leaves out empty values, so a secret that was deleted by writing '' reads as absent.
    read: async (keys: string[]) =>
      Object.fromEntries([...vault].filter(([key, value]) => value && keys.includes(key))),
    write: async (key: string, value: string) => void vault.set(key, value),
  },
}))

const disk = vi.hoisted(() => new Map<string, string>())
vi.mock('@/runtime/files', () => ({
  files: {
    ready: async () => undefined,
    exists: (path: string) => disk.has(path),
    readText: async (path: string) => disk.get(path),
    write: async (path: string, data: Blob) => void disk.set(path, await data.text()),
    remove: async (path: string) => void disk.delete(path),
  },
}))

/** Creates the store like the next start of the app. */
async function launch() {
  // Without this, the import would return the same store again, with its state, known secrets and
  // marks still in memory.
  vi.resetModules()
  const store = await import('./index')
  await store.restore()
  return store
}

beforeEach(() => {
  localStorage.clear()
  vault.clear()
  disk.clear()
})

test('a new installation forgets the secrets of a deleted one; a stored member keeps them', async () => {
  vault.set('openid', 'wx-9')
  localStorage.setItem('lifeData.vuex_user', '{"tabshow":1}')
  expect((await launch()).state.vuex_user.openid).toBe('wx-9')
  localStorage.clear()
  // With neither "lifeData" nor "lifeData.vuex_user" stored, restore() first overwrites the
  // secrets with ''. Above, a record with just a tabshow was enough to prevent that.
  expect((await launch()).state.vuex_user.openid).toBeFalsy()
  expect(vault.get('openid')).toBe('')
})

test('a first start gives the defaults', async () => {
  const { state } = await launch()
  expect(state.vuex_device).toMatchObject({ netStatus: 2, socket: 1 })
  expect(state.vuex_user).toMatchObject({ role: 'teach', port: 'school', flag: 'ccer' })
  expect(state.vuex_bindYasee).toMatchObject({ type: 'yasee', urine: 0, battery: -1 })
})

test.each(['not json', '"text"', '[]', '{"vuex_user":null,"vuex_group":0}', '{"vuex_user":"x"}'])(
  'a broken lifeData gives the defaults: %s',
  async (text) => {
    localStorage.setItem('lifeData', text)
    const { state } = await launch()
    expect(state.vuex_user.role).toBe('teach')
    expect(state.vuex_group).toEqual([])
  },
)

test('lists that an earlier version stored as records, and records stored as lists, come back as they should be', async () => {
  // One case for each branch of ofItsKind. The notice lists are exempt because their default is a
  // list: converted, they would become [[{ id: 7 }]] and lose nototal.
  const stored = {
    vuex_msglist: { 1: { id: 'usr2' }, 4: { id: 'usr5' } },
    vuex_down: [null, { url: '/a.pdf', path: '_downloads/a.pdf' }],
    vuex_setting: [],
    vuex_noticelist: { no: [{ id: 7 }], nototal: 1 },
  }
  localStorage.setItem('lifeData', JSON.stringify(stored))
  const { state } = await launch()
  expect(state.vuex_msglist).toEqual([{ id: 'usr2' }, { id: 'usr5' }])
  expect(state.vuex_down).toEqual([stored.vuex_down[1]])
  expect(state.vuex_setting).toMatchObject({ ringtone: 1, vibrate: 1 })
  expect(state.vuex_noticelist).toEqual(stored.vuex_noticelist)
})

test('a write is seen at once, below the top level too; an absent value empties', async () => {
  const { state, $uStore } = await launch()
  const seen: unknown[] = []
  // A sync effect runs during the assignment itself, so the result can be checked without waiting
  // for Vue's next flush.
  watchEffect(() => seen.push(state.vuex_user.userInfo?.avatar), { flush: 'sync' })
  $uStore('vuex_user.userInfo.avatar', '/a.jpg')
  expect(seen).toEqual([undefined, '/a.jpg'])

  $uStore('vuex_user.token')
  $uStore('vuex_notelist')
  expect(state.vuex_user.token).toBeNull()
  expect(state.vuex_notelist).toEqual({})

  $uStore('vuex_draft.form.title', 'kept though no form was there')
  expect(state.vuex_draft).toEqual({ form: { title: 'kept though no form was there' } })
})

test('what is persisted comes back at the next launch, except the picked class and child', async () => {
  const { $uStore } = await launch()
  $uStore('vuex_device.netStatus', 1)
  // vuex_device isn't among the persisted keys, so changing it leaves no entry.
  expect(Object.keys(localStorage).join()).not.toContain('lifeData')
  $uStore('vuex_user.token', 'T')
  $uStore('vuex_group', [])
  $uStore('vuex_classes', { id: 5 })
  // The class is stored like other keys; it is skipped only when restoring.
  expect(kept('vuex_classes')).toEqual({ id: 5 })

  const { state } = await launch()
  expect(state.vuex_user).toMatchObject({ token: 'T', role: 'teach' })
  expect(state.vuex_classes).toEqual({})
  expect(state.vuex_device.netStatus).toBe(2)
})

test('a commit writes its own key alone', async () => {
  const { $uStore } = await launch()
  $uStore('vuex_msglist', [{ id: 'usr1' }])
  // Changes the entry behind the store's back. If the token's write stored other keys too, the
  // message list would return from memory.
  localStorage.setItem('lifeData.vuex_msglist', '[]')
  $uStore('vuex_user.token', 'T')
  expect(kept('vuex_msglist')).toEqual([])
})

describe("a school's people", () => {
  const people = (count: number, more = {}) =>
    Array.from({ length: count }, (_, id) => ({ id, fromid: `usr${id}`, username: '林晓琳', ...more }))
  // The notes alone have 6000 × 400 = 2,400,000 characters, more than the 2,000,000 allowed for an
  // item, so this list goes to a file. The second group has no teleList, which must count as no
  // members.
  const groups = [{ fromid: 'cls1', teleList: people(6000, { notes: 'x'.repeat(400) }) }, { fromid: 'dep1' }]
  const paths = () => [...disk.keys()]

  test('are stored at once if they are few, else a moment later', async () => {
    const { state, $uStore } = await launch()
    $uStore('vuex_list', people(2))
    $uStore('vuex_list', people(3000))
    // Memory has the new list at once, but storage still has the two people, as longer lists wait
    // in a queue.
    expect([state.vuex_list.length, kept('vuex_list').length]).toEqual([3000, 2])
    await vi.waitFor(() => expect(kept('vuex_list')).toEqual(people(3000)))

    $uStore('vuex_list', people(2999))
    // Replaces the 2999 people before their queued step runs. That step finds that its list is no
    // longer the latest and writes nothing; the pause below gives a wrong late write time to show.
    $uStore('vuex_list', [])
    await new Promise((resolve) => setTimeout(resolve, 50))
    expect([kept('vuex_list'), paths()]).toEqual([[], []])
  })

  test('come back from a file if the storage is too small for them, unless newer ones are there', async () => {
    const { $uStore } = await launch()
    $uStore('vuex_group', groups)
    // The marker is set only after the file is written, so the file is complete from here on.
    await vi.waitFor(() => expect(kept('vuex_group')).toBe('file'))

    const next = await launch()
    expect(next.state.vuex_group).toEqual([])
    await next.restorePeople()
    expect(next.state.vuex_group).toEqual(groups)

    const online = await launch()
    const reading = online.restorePeople()
    // Arrives while the file is being read. readPeople checks for a newer list again after
    // reading, and then drops the old one.
    online.$uStore('vuex_group', [{ fromid: 'cls2' }])
    await reading
    expect(online.state.vuex_group).toEqual([{ fromid: 'cls2' }])
  })

  test('leave no file behind when their member signs out', async () => {
    const { $uStore } = await launch()
    $uStore('vuex_group', groups)
    await vi.waitFor(() => expect(kept('vuex_group')).toBe('file'))
    $uStore('vuex_group', [])
    // Starts without waiting for the file's removal. The entry is already [], so the file is
    // ignored even if it still exists.
    const next = await launch()
    await next.restorePeople()
    expect(next.state.vuex_group).toEqual([])
    await vi.waitFor(() => expect(paths()).toEqual([]))
  })

  test('are seen as soon as a field of theirs changes', async () => {
    const { state, $uStore } = await launch()
    $uStore('vuex_contact', { mems: people(1) })
    const seen: unknown[] = []
    watchEffect(() => seen.push(state.vuex_contact.timestamp), { flush: 'sync' })
    // The contact book is marked raw, so the effect notices this only because $uStore replaces the
    // whole book by a copy.
    $uStore('vuex_contact.timestamp', 5)
    expect(seen).toEqual([undefined, 5])
  })
})

test('a full storage loses nothing in memory', async () => {
  const { state, $uStore } = await launch()
  const full = vi.spyOn(globalThis, 'localStorage', 'get').mockReturnValue(withoutRoom(localStorage))
  $uStore('vuex_user.token', 'T')
  $uStore('vuex_group', [{ fromid: 'cls1' }])
  expect(state.vuex_user.token).toBe('T')
  full.mockRestore()
  $uStore('vuex_group', state.vuex_group)
  expect(kept('vuex_group')).toEqual([{ fromid: 'cls1' }])
})

test('names from outside reach no prototype and make no key', async () => {
  const { $uStore, isStoreName } = await launch()
  // Missing fields are created as own objects: "constructor" becomes a new {} in the user record,
  // and "hit" ends up inside it, not on Object.prototype. The last two names fail the key check.
  for (const name of [
    'vuex_user.__proto__.hit',
    'vuex_user.constructor.prototype.hit',
    '__proto__.hit',
    'other',
  ])
    $uStore(name as 'vuex_user', 1)
  expect(Reflect.get({}, 'hit')).toBeUndefined()
  expect([isStoreName('other'), isStoreName('__proto__.hit'), isStoreName('vuex_user.config')]).toEqual([
    false,
    false,
    true,
  ])
})

test('secrets live in the secure store alone and go when the record goes', async () => {
  localStorage.setItem('lifeData', '{"vuex_user":{"username":"usr7","pwd":"from-before"}}')
  const { state, $uStore } = await launch()
  expect(state.vuex_user.pwd).toBe('from-before')
  expect(Object.values(localStorage).join()).not.toContain('from-before')
  $uStore('vuex_user.openid', 'wx1')
  $uStore('vuex_user.openid', 'wx2')
  expect(state.vuex_user).toMatchObject({ pwd: 'from-before', openid: 'wx2' })
  expect(kept('vuex_user')).toMatchObject({ username: 'usr7', pwd: '', openid: '' })

  const next = await launch()
  expect(next.state.vuex_user).toMatchObject({ username: 'usr7', pwd: 'from-before', openid: 'wx2' })
  // The new record has no pwd or openid. Both count as '', which differs from the values last
  // secured, so they are overwritten in the vault.
  next.$uStore('vuex_user', { username: 'usr7' })
  expect((await launch()).state.vuex_user).toMatchObject({ username: 'usr7', pwd: '', openid: '' })
  expect([...vault.values()].join('')).toBe('')
})

test('a member record that was stored with keys or wrong types is mended at the next launch', async () => {
  const userInfo = { uniquecode: 1001, name: null, level: 2, wxkey: 'wx1', applekey: 'apple1' }
  localStorage.setItem('lifeData.vuex_user', JSON.stringify({ userInfo }))
  const { state } = await launch()
  const mended = { uniquecode: '1001', name: '', level: 2 }
  // A partial match, because wxkey and applekey are removed from the stored copy but not from
  // memory.
  expect(state.vuex_user.userInfo).toMatchObject(mended)
  expect(kept('vuex_user').userInfo).toEqual(mended)
})

test('a tab that slept through a sign-out writes no token back, and leaves the next member alone', async () => {
  const first = await launch()
  first.$uStore('vuex_user', { token: 'T', userInfo: { uniquecode: 'usr1' } })
  const second = await launch()
  // Must be imported after the second launch: the modules were reset there, and this gives the
  // instance which the second store uses.
  const { events } = await import('@/runtime/events')
  events.on('signed-out-elsewhere', () => second.$uStore('vuex_user', { token: '', userInfo: {} }))

  first.$uStore('vuex_user', { token: '', userInfo: {} })
  // The second tab notices the sign-out before storing. Its listener clears the record in a nested
  // $uStore, and the outer call then stops without writing.
  second.$uStore('vuex_user.clientid', 'c2')
  expect([kept('vuex_user').token, second.state.vuex_user.token]).toEqual(['', ''])

  first.$uStore('vuex_user', { token: 'U', userInfo: { uniquecode: 'usr2' } })
  // Nobody is signed in here, but usr2 is in the storage, so the record isn't written.
  second.$uStore('vuex_user.errMsg', 'offline')
  expect(kept('vuex_user').token).toBe('U')
})

test('a renewed token reaches the other tabs, and none of them writes the old one back', async () => {
  const member = { uniquecode: 'usr1' }
  const first = await launch()
  first.$uStore('vuex_user', { token: 'old', userInfo: member })
  const [second, third] = [await launch(), await launch()]
  const tokens = () => [first, second, third].map(({ state }) => state.vuex_user.token)

  first.$uStore('vuex_user.token', 'new')
  // Before writing, the second tab takes over the new token, as its own is unchanged and the
  // member is the same. The third has done nothing yet and keeps the old one.
  second.$uStore('vuex_user.clientid', 'c2')
  expect([kept('vuex_user').token, ...tokens()]).toEqual(['new', 'new', 'new', 'old'])
  dispatchEvent(new Event('storage'))
  expect(tokens()).toEqual(['new', 'new', 'new'])

  // Both tabs got a new token before they noticed each other's.
  first.$uStore('vuex_user.token', 'first')
  // The second tab's token already differs from the one it last stored, so it doesn't take over
  // "first" but stores its own.
  second.$uStore('vuex_user.token', 'second')
  dispatchEvent(new Event('storage'))
  expect([kept('vuex_user').token, ...tokens()]).toEqual(['second', 'second', 'second', 'second'])
})
