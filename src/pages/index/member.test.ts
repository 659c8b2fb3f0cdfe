/*
 * Tests how the member, the address book and the choice of a child or class determine the current
 * class and school. The real `membership` mixin runs in a small app component, and the page with
 * the `member` mixin reaches it as `$app`. Tests sign a user in, send a book with `emit` and then
 * read the shared store, where both sides leave their results. Only `getSchool`, `getNoticeList`
 * and the action sheet are mocked, so the order of answers is in the tests' hands.
 */
import { createApp, nextTick, type Component, type ComponentPublicInstance } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import membership from '@/app/membership'
import { installLibrary } from '@/lib/install'
import { events } from '@/runtime/events'
import { feedback } from '@/runtime/feedback'
import { callHook, installHooks, listenFor } from '@/runtime/pages/hooks'
import { $uStore, defaults, state, storeKeys, type ContactBook } from '@/store'
import { member } from './member'

const school = { id: 101, name: '青禾' }
/**
 * Ties a person to a class: `place(2)` has the id 20 and points to `cls2`, the `fromid` that
 * `schoolClass(2)` carries.
 */
const place = (class_id: number) => ({ id: class_id * 10, class_id, fromid: `cls${class_id}` })
const schoolClass = (id: number, more = {}) => ({
  id,
  fromid: `cls${id}`,
  username: `${id}班`,
  school_id: 101,
  ...more,
})

/**
 * The teacher `usr1` has classes 1 and 2, `usr2` only class 2. The parent `par7` has two children:
 * `stu1` in class 1 of school 101, and `stu2` in class 3 of school 102. Choosing the second child
 * therefore changes the class and the school.
 */
const book: ContactBook = {
  schooles: [{ id: 101, background: '{"a":{"url":"/1.png"}}' }],
  classes: [schoolClass(1), schoolClass(2), schoolClass(3, { school_id: 102 })],
  mems: [
    { fromid: 'usr1', memid: 1, classes: [place(1), place(2)] },
    { fromid: 'usr2', memid: 2, classes: [place(2)] },
  ],
  stumem: [
    { fromid: 'stu1', username: '小明', firstparent: 7, school_id: 101, classes: [place(1)] },
    { fromid: 'stu2', username: '小红', firstparent: 7, school_id: 102, classes: [place(3)] },
  ],
  parmem: [{ id: 7, memid: 7, fromid: 'par7' }],
}

const getSchool = vi.fn()
const getNoticeList = vi.fn()
let closers: (() => void)[] = []
let $app: ComponentPublicInstance

function mount(options: Component) {
  const app = createApp(options)
  installHooks(app)
  installLibrary(app)
  Object.assign(app.config.globalProperties, { $app })
  const vm = app.mount(document.createElement('div'))
  // Kept in this order so that a component stops listening before it is unmounted.
  closers.push(listenFor(vm), () => app.unmount())
  return vm
}

/**
 * The app has to be mounted before a page, because `mount` gives each later component the current
 * `$app`.
 */
function launch() {
  const data = () => ({ getSchool, getNoticeList, globalData: { unit: school } })
  $app = mount({ mixins: [membership], data, render: () => null })
  callHook($app, 'onLaunch', {})
}

function openPage() {
  launch()
  const page = mount({ mixins: [member], render: () => null }) as InstanceType<typeof member>
  callHook(page, 'onLoad', {})
  return page
}

/**
 * The book is stored before the event tells of it, as listeners may read either. The second tick
 * lets watchers run that were set off by the first ones.
 */
async function emit(name: 'contact-init' | 'user-login', sent: ContactBook = book) {
  $uStore('vuex_contact', sent)
  events.emit(name, sent)
  await nextTick()
  await nextTick()
}

/**
 * Replaces the whole user but carries over the school, the classes and the children, so a test can
 * check what a new sign-in does with the remains of the last one. Other fields, such as `flag`,
 * are dropped.
 */
function signIn(uniquecode: string, mem_id: number, role = 'teach') {
  const { school: unit, classArr, child } = state.vuex_user
  $uStore('vuex_user', { school: unit, classArr, child, role, token: 'T', userInfo: { uniquecode, mem_id } })
}

beforeEach(() => {
  const fresh = defaults()
  for (const key of storeKeys) $uStore(key, fresh[key])
  $uStore('vuex_user.school', school)
  getSchool.mockReset().mockResolvedValue({})
})
afterEach(() => {
  closers.forEach((close) => close())
  closers = []
})

/**
 * Answers only the next action sheet; `tapIndex` is the position in the list of classes, counted
 * from 0.
 */
async function pickClass(page: { changeClass(): Promise<void> }, tapIndex: number) {
  vi.spyOn(feedback, 'actionSheet').mockResolvedValueOnce({ tapIndex, errMsg: 'ok' })
  await page.changeClass()
}

test.each([
  ['usr1', 1, 'teach', undefined],
  ['par7', 7, 'parent', 'stu1'],
])('%s has classes, child and leave roles without the home page', async (code, id, role, child) => {
  // Only the app is launched here, so the results can't come from the page. The parent's two
  // classes are those of the two children.
  launch()
  signIn(code, id, role)
  await emit('contact-init')
  const { vuex_user, vuex_classes, vuex_child } = state
  expect([vuex_user.classArr?.length, vuex_user.flag]).toEqual([2, 'leave'])
  expect([vuex_classes.id, vuex_child.fromid]).toEqual([1, child])
})

test.each([
  ['usr1', 1, 'teach'],
  ['par7', 7, 'parent'],
])('%s goes on with what a book leaves out, and loses what it says is gone', async (code, id, role) => {
  signIn(code, id, role)
  const page = openPage()
  await emit('contact-init')
  const shown = () => [state.vuex_user.classArr?.length, state.vuex_classes.id, page.childname]
  const before = shown()
  // This book has no lists of classes or members. What is left out counts as unchanged, so all
  // three values stay.
  await emit('contact-init', { schooles: book.schooles })
  // The check of `before[1]` makes sure that there was a class to keep, and that two empty states
  // aren't compared.
  expect([shown(), before[1]]).toEqual([before, 1])
  // Empty lists, in contrast, say that there are no classes and children any more.
  await emit('contact-init', { ...book, classes: [], stumem: [] })
  expect(shown()).toEqual([0, undefined, ''])
})

test('a teacher’s choice outlasts a silent sign-in and ends with the member', async () => {
  signIn('usr1', 1)
  const page = openPage()
  await emit('contact-init')
  await pickClass(page, 1)
  await nextTick()
  expect(state.vuex_classes).toMatchObject({ id: 2, classname: '2班' })
  // The background comes as JSON text and is kept as a list of picture URLs.
  expect(state.vuex_user.schoolArr).toMatchObject([{ background: ['/1.png'] }])

  // The same member signs in again without choosing anew. Class 2 must stay, and as it belongs to
  // the same school as class 1, no school is fetched.
  signIn('usr1', 1)
  await emit('user-login')
  expect([page.classindex, state.vuex_classes.id]).toEqual([1, 2])
  expect(getSchool).not.toHaveBeenCalled()

  // Class 2 is a class of `usr2` too, but it was the choice of `usr1`, so nothing is selected
  // until a new book arrives.
  signIn('usr2', 2)
  await nextTick()
  expect([page.classes, state.vuex_classes]).toEqual([{}, {}])
})

test('the last findings serve until the address book comes', async () => {
  signIn('usr1', 1)
  // No book is sent in this test, so the class can only come from the list stored here.
  $uStore('vuex_user.classArr', [{ ...schoolClass(1), classname: '1班' }])
  openPage()
  await nextTick()
  expect(state.vuex_classes).toMatchObject({ classname: '1班' })
})

test('a parent’s child brings its class, and its school where that is another', async () => {
  signIn('par7', 7, 'parent')
  const page = openPage()
  await emit('contact-init')
  // The label consists of the class name and the child's name.
  expect([page.childname, state.vuex_child.fromid, state.vuex_classes.id]).toEqual(['1班 小明', 'stu1', 1])

  vi.spyOn(feedback, 'actionSheet').mockResolvedValue({ errMsg: '', tapIndex: 1 })
  await page.changeChild()
  await nextTick()
  expect([state.vuex_child.fromid, state.vuex_classes.id]).toEqual(['stu2', 3])
  expect(getSchool).toHaveBeenCalledWith({ unit_id: 102 })

  // If a child has no class or an unknown one, the sibling's class must not be used.
  for (const classes of [{ fromid: 'cls9' }, { classid: '' }]) {
    // Going back to the first child in each round makes sure that there is a class which could
    // wrongly remain.
    page.$app.chooseChild(page.childArr[0])
    await nextTick()
    expect(state.vuex_classes.id).toBe(1)
    page.$app.chooseChild({ fromid: 'stu3', classes })
    await nextTick()
    expect([page.classes, state.vuex_classes]).toEqual([{}, {}])
  }
})

test('a parent doesn’t go on with the lists of a former member’s school', async () => {
  $uStore('vuex_user.school', { id: 105 })
  signIn('par7', 7, 'parent')
  openPage()
  await emit('contact-init')
  // The mocked `getSchool` doesn't touch the store, so the change from 105 to 101 happens without
  // its answer. The number 101 is the school of the first child.
  expect([state.vuex_user.school?.id, ...getSchool.mock.calls]).toEqual([101, [{ unit_id: 101 }]])
})

test('a bureau doesn’t go by the name of a school below it if its own data gets lost', async () => {
  signIn('usr9', 9)
  // The store starts with school 101, which the book lists as well. The member's own `school_id`
  // has to win, even though `getSchool` reports its data as lost.
  $uStore('vuex_user.userInfo.school_id', 1)
  openPage()
  getSchool.mockResolvedValue({ isLost: true })
  await emit('contact-init', { ...book, schooles: [{ id: 1 }, { id: 101 }] })
  expect(state.vuex_user.school?.id).toBe(1)
})

test('the school follows the child at once, also if its data gets lost', async () => {
  signIn('par7', 7, 'parent')
  const page = openPage()
  await emit('contact-init', { ...book, schooles: [{ id: 101 }, { id: 102, name: '二小' }] })
  getSchool.mockResolvedValue({ isLost: true })
  page.$app.chooseChild(page.childArr[1])
  await nextTick()
  // Number and name are taken from the book, so they are right before `getSchool` has answered.
  expect(state.vuex_user.school).toMatchObject({ id: 102, name: '二小' })
  await vi.waitFor(() => expect(getNoticeList).toHaveBeenCalledOnce())

  // A child whose registration is still waiting has no class yet.
  page.$app.chooseChild({ fromid: 'stu1', school_id: 101, classmemstatus: -1, classes: {} })
  await nextTick()
  expect([state.vuex_user.school?.id, getSchool.mock.lastCall]).toEqual([101, [{ unit_id: 101 }]])
})

test('a reload keeps the chosen child and its school, for the same parent alone', async () => {
  signIn('par7', 7, 'parent')
  launch()
  await emit('contact-init', { ...book, schooles: [{ id: 101 }, { id: 102 }] })
  ;($app as InstanceType<typeof member>['$app']).chooseChild(state.vuex_user.child?.[1] ?? {})
  await nextTick()
  const reload = () => {
    // `splice` empties the list while closing, so `afterEach` doesn't close the same components
    // twice. The child and the class are cleared, which leaves `launch` to find them again.
    closers.splice(0).forEach((close) => close())
    $uStore('vuex_child', {})
    $uStore('vuex_classes', {})
    // Another tab shows the other child.
    $uStore('vuex_user.school', { id: 101 })
    launch()
    return [state.vuex_child.fromid, state.vuex_classes.id]
  }
  // The chosen child decides, not the stored school 101: the reload ends with `stu2`, class 3 and
  // school 102.
  expect([reload(), state.vuex_user.school?.id]).toEqual([['stu2', 3], 102])
  // `signIn` carries the list of children over, so only the other member code tells that the
  // choice isn't this parent's. The first child is taken instead.
  signIn('par8', 8, 'parent')
  expect(reload()).toEqual(['stu1', 1])
})

test('of two schools asked for in turn the one of the last choice stays', async () => {
  signIn('usr1', 1)
  $uStore('vuex_user.classArr', [schoolClass(1), schoolClass(3, { school_id: 102 })])
  // Each call to `getSchool` leaves a function here that answers it and writes its school to the
  // store, so the test can answer late.
  const answers: (() => void)[] = []
  getSchool.mockImplementation(
    ({ unit_id }) =>
      new Promise((resolve) =>
        answers.push(() => resolve({ done: $uStore('vuex_user.school', { id: unit_id }) })),
      ),
  )
  const page = openPage()
  await nextTick()
  await pickClass(page, 1)
  await nextTick()
  await pickClass(page, 0)
  await nextTick()
  answers[0]()
  // The second request goes out only after the first has been answered. Hence 101, the last
  // choice, is also the last to be written, and 102 can't replace it.
  await vi.waitFor(() => expect(answers).toHaveLength(2))
  answers[1]()
  await nextTick()
  expect(getSchool.mock.calls).toEqual([[{ unit_id: 102 }], [{ unit_id: 101 }]])
  expect([state.vuex_user.school?.id, state.vuex_classes.id]).toEqual([101, 1])
})

test('what is new in a version is told until it was read', async () => {
  signIn('usr2', 2)
  getSchool.mockImplementation(async () => ($uStore('vuex_user.appinfo', '更快了'), {}))
  const page = openPage()
  await page.getInit({ unit_id: 102 })
  await page.getInit({ unit_id: 102 })
  // The second `getInit` for the same unit makes no new call, and the notes stay open. `ver`
  // remains unset as long as they haven't been read.
  expect(getSchool).toHaveBeenCalledTimes(1)
  expect([page.popShow, page.popData.content, state.vuex_user.ver]).toEqual([true, '更快了', undefined])
  // Closing the notes counts as reading them, so the next `getInit` doesn't open them again.
  page.popShow = false
  await page.getInit({})
  expect(page.popShow).toBe(false)
})
