import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { reportUploads } from '@/kit/file-picker/uploads'
import { isLocked, noticesIn } from '@/kit/kept/kept'
import type { Reply } from '@/lib/http'
import { serviceClock } from '@/lib/service-clock'
import { storage } from '@/runtime/storage'
import { $uStore } from '@/store'
import { deferred, mountPage } from '../page.fixture'
import { sending } from '../sending'
import { keepUnsent, unsentOf } from './keep'
import { forgetTyped } from './typed-items'

const ITEM = 'typed/usr1/office/form/7'
const SAVE_DELAY = 500

const signIn = (uniquecode?: string) => $uStore('vuex_user.userInfo', uniquecode ? { uniquecode } : {})

beforeEach(() => {
  vi.useFakeTimers()
  localStorage.clear()
  signIn('usr1')
})
afterEach(() => vi.useRealTimers())

const startValues = () => ({
  formData: { title: '12月27日通知', content: '', idcard: '' },
  files: [] as object[],
})

type Options = Parameters<typeof keepUnsent>[2]

let isUploading = false

/** Opens a form for the record with this id. */
function openForm(id: number | string = 7, options: Options = {}, title = startValues().formData.title) {
  const { page, close } = mountPage({ data: startValues, setup: () => reportUploads(() => isUploading) })
  const form = page as typeof page & ReturnType<typeof startValues>
  form.formData.title = title
  keepUnsent(form, ['formData', 'files'], { about: [id], secret: ['idcard'], ...options })
  const notice = () => noticesIn(page.$page).at(0)
  const tap = async (name: string) => {
    notice()
      ?.actions.find(({ text }) => text === name)
      ?.run()
    await nextTick()
  }
  return { form, close, notice, tap }
}

const field = document.body.appendChild(document.createElement('textarea'))

/** As if the user had typed it; `change` only as if it was chosen. */
async function type(form: ReturnType<typeof openForm>['form'], content: string) {
  field.dispatchEvent(new Event('input', { bubbles: true }))
  form.formData.content = content
  await nextTick()
}

async function change(form: object, changes: object) {
  dispatchEvent(new Event('keydown'))
  Object.assign(form, changes)
  await nextTick()
}

it('brings back only what was changed, over the start values of today', async () => {
  const { form, close, notice } = openForm()
  expect(notice()).toBeUndefined()
  await type(form, '明天上午体检')
  form.formData.idcard = '340000000000000000'
  form.files = [
    { url: '/uploads/1.jpg', path: 'blob:1', progress: 100 },
    { path: 'blob:2', progress: 40 },
  ]
  await nextTick()
  close()
  expect(storage.get(ITEM)).toMatchObject({
    changes: { 'formData.content': '明天上午体检', files: [{ url: '/uploads/1.jpg' }] },
  })
  expect(storage.getText(ITEM)).not.toMatch(/blob|3400|12月/)
  expect(openForm().form.formData.content).toBe('明天上午体检')
})

it.each([
  ['another record', () => openForm(8)],
  ['another member', () => (signIn('usr2'), openForm())],
  ['a week later', () => (vi.advanceTimersByTime(7 * 86_400_000), openForm())],
  ['after a sign-out', () => (forgetTyped('usr1'), openForm())],
])('shows nothing of it to %s', async (_, open) => {
  const { form, close } = openForm()
  await type(form, '明天上午体检')
  close()
  expect(open().form.formData.content).toBe('')
})

interface Way {
  hasLeft?: boolean
  isSending?: boolean
  isTyped?: boolean
  files?: object[]
  stored?: boolean
}

it.each<[string, Way, boolean]>([
  ['outlasts a reload, an expired session and a notification', { hasLeft: false }, true],
  ['is given up by going back', {}, false],
  ['outlasts going back while it is being sent', { isSending: true }, true],
  ['outlasts going back with something typed', { isTyped: true }, true],
  ['outlasts going back with an uploaded file', { files: [{ url: '/uploads/1.jpg' }] }, true],
  ['outlasts going back in a new record', { stored: false }, true],
])('a choice %s', async (_, way, isKept) => {
  const { hasLeft = true, isSending = false, isTyped = false, files = [], stored = true } = way
  const { form, close } = openForm(7, { stored })
  if (isTyped) await type(form, '体检')
  await change(form.formData, { title: '放假' })
  await change(form, { files })
  vi.advanceTimersByTime(SAVE_DELAY)
  expect(storage.get(ITEM)).toBeDefined()
  form.$page.isLeft = hasLeft
  form.isSending = isSending
  close()
  expect(storage.get(ITEM) !== undefined).toBe(isKept)
})

describe('what comes back', () => {
  it('says so, and is taken out without what was typed or added since', async () => {
    const first = openForm()
    await type(first.form, '明天上午体检')
    await change(first.form, { files: [{ url: '/uploads/old.jpg' }] })
    await change(first.form.formData, { title: '体检' })
    first.close()
    const { form, notice, tap, close } = openForm()
    expect(notice()?.text).toBe('已恢复上次未提交的内容')
    await type(form, '后天上午体检')
    isUploading = true
    await tap('不要了')
    isUploading = false
    await change(form, { files: [...form.files, { url: '/uploads/new.jpg' }] })
    expect(form.files).toHaveLength(2)
    await tap('不要了')
    const left = {
      formData: { title: '12月27日通知', content: '后天上午体检' },
      files: [{ url: '/uploads/new.jpg' }],
    }
    expect(form).toMatchObject(left)
    expect(notice()).toBeUndefined()
    close()
    expect(openForm().form).toMatchObject(left)
  })

  it('replaces what others have changed only after the user was asked, once', async () => {
    const first = openForm(7, { stored: true })
    await type(first.form, '明天上午体检')
    first.close()
    const stored = { formData: { ...startValues().formData, content: '晚上开会' }, files: [] }
    const { page, close } = mountPage({ data: () => stored })
    const form = page as ReturnType<typeof openForm>['form']
    keepUnsent(form, ['formData', 'files'], { about: [7], stored: true })
    expect(form.formData.content).toBe('明天上午体检')
    const newest = { formData: { ...stored.formData, content: '晚上开会' }, files: [] }
    const ask = vi.fn(async () => undefined)
    expect(await unsentOf(form)?.update(newest, async () => false)).toBe(false)
    expect(await unsentOf(form)?.update(newest, ask)).toBe(false)
    expect(ask).toHaveBeenCalledWith([{ path: 'formData.content', own: '明天上午体检', stored: '晚上开会' }])
    expect(await unsentOf(form)?.update(newest, ask)).toBe(true)
    close()
    const again = openForm(7, { stored: true })
    expect(await unsentOf(again.form)?.update(newest, ask)).toBe(true)
    expect([ask.mock.calls.length, again.form.formData.content]).toEqual([1, '明天上午体检'])
  })

  it('isn’t asked about once the stored text is there again', async () => {
    const first = openForm(7, { stored: true })
    await type(first.form, '明天上午体检')
    await change(first.form.formData, { title: '体检' })
    first.close()
    const { form, tap } = openForm(7, { stored: true }, '晚上开会')
    await tap('不要了')
    await change(form.formData, { title: '晚上七点开会' })
    const ask = vi.fn(async () => undefined)
    await unsentOf(form)?.update({ formData: { ...startValues().formData, title: '晚上开会' } }, ask)
    expect([ask.mock.calls.length, form.formData.title]).toEqual([0, '晚上七点开会'])
  })

  it('remembers what it was written about, as long as it is there', async () => {
    const [before, now] = [{ 内容: '水管漏水' }, { 内容: '水管爆裂' }]
    const first = openForm(7, { answers: before })
    await type(first.form, '已修好')
    first.close()
    const { form, tap, close } = openForm(7, { answers: now })
    expect([form.formData.content, unsentOf(form)?.answered]).toEqual(['已修好', before])
    await tap('不要了')
    expect(unsentOf(form)?.answered).toEqual(now)
    await change(form.formData, { title: '已修好' })
    close()
    // The reply got lost, but the change has arrived.
    expect(unsentOf(openForm(7, { answers: before }, '已修好').form)?.answered).toEqual(before)
  })

  it('says that a photo is missing if the phone ends the app while it is uploaded', async () => {
    const { form } = openForm()
    await type(form, '数学练习第1页')
    vi.advanceTimersByTime(1000)
    // It was sent before the photo was added.
    unsentOf(form)!.lost = { at: Date.now() }
    isUploading = true
    const hidden = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden')
    document.dispatchEvent(new Event('visibilitychange'))
    hidden.mockRestore()
    isUploading = false
    const again = openForm()
    expect(again.notice()?.text).toBe('已恢复上次未提交的内容，未上传完的文件请重新添加')
    expect(unsentOf(again.form)?.isWritten).toBe(true)
    // Seen once, it doesn't come back.
    await type(again.form, '数学练习第1、2页')
    again.close()
    expect(openForm().notice()?.text).toBe('已恢复上次未提交的内容')
  })

  it('leaves out a day that has passed meanwhile, and a secret, and names both', async () => {
    // The phone's clock is wrong.
    vi.spyOn(serviceClock, 'now').mockImplementation(() => Date.now() - 86_400_000)
    vi.setSystemTime('2026-12-29 10:00')
    const names = { 'formData.title': '开始时间', 'formData.idcard': '身份证号' }
    const begin = async (day: string) => {
      const { form, close } = openForm(7, { names }, '')
      await type(form, '发烧')
      await change(form.formData, { title: day, idcard: '3400' })
      close()
    }
    await begin('2026-12-28 14:00')
    vi.setSystemTime('2026-12-30 10:00')
    const { form, notice, close } = openForm(7, { names }, '')
    await nextTick()
    expect(form.formData).toEqual({ title: '', content: '发烧', idcard: '' })
    expect(notice()?.text).toBe('已恢复上次未提交的内容，请重新填写开始时间、身份证号')
    close()
    // In an editor, the stored number is there instead.
    const editor = openForm(7, { names, stored: true }, '')
    editor.form.formData.idcard = '3401'
    await nextTick()
    expect(editor.notice()?.text).toContain('请重新填写')
    expect(editor.notice()?.text).toContain('身份证号')
    await editor.tap('不要了')
    editor.close()
    // The same if nothing else was changed, until the user gives it up.
    const correct = openForm(7, { names, stored: true }, '')
    expect(correct.notice()).toBeUndefined()
    await type(correct.form, '')
    await change(correct.form.formData, { idcard: '3402' })
    correct.close()
    const again = openForm(7, { names, stored: true }, '')
    await nextTick()
    expect(again.notice()?.text).toBe('请重新填写身份证号')
    await again.tap('不要了')
    again.close()
    expect(openForm(7, { names, stored: true }, '').notice()).toBeUndefined()
    // A moved appointment, likewise.
    const move = openForm(7, { names, stored: true }, '2026-12-29 14:00')
    await change(move.form.formData, { title: '2026-12-29 16:00' })
    await type(move.form, '发烧')
    move.close()
    vi.setSystemTime('2026-12-31 10:00')
    const moved = openForm(7, { names, stored: true }, '2026-12-29 14:00')
    await nextTick()
    expect(moved.notice()?.text).toBe('已恢复上次未提交的内容，请重新填写开始时间')
    await moved.tap('不要了')
    moved.close()
    // A day that was over when it was chosen is meant.
    await begin('2026-12-24 14:00')
    expect(openForm(7, {}, '').form.formData.title).toBe('2026-12-24 14:00')
  })
})

it('a choice that was given up by showing another record doesn’t come back with its own', async () => {
  const { form, notice } = openForm(7, { stored: true })
  const show = (id: number) => {
    form.formData = startValues().formData
    keepUnsent(form, ['formData'], { about: [id], stored: true })
  }
  await change(form.formData, { title: '12月28日通知' })
  show(8)
  show(7)
  expect([form.formData.title, notice()]).toEqual([startValues().formData.title, undefined])
  await type(form, '明天上午体检')
  show(8)
  show(7)
  expect(form.formData.content).toBe('明天上午体检')
})

describe('a form that is opened again while it is being sent', () => {
  it.each<[string, Reply, boolean, string]>([
    ['is empty after a success', { status: 200 }, false, ''],
    ['shows what was saved', { status: 200 }, true, '明天上午体检'],
    ['is free again after a refusal', { status: 400 }, true, '明天上午体检'],
  ])('%s', async (_, outcome, stored, content) => {
    const options = { stored, names: { 'formData.idcard': '身份证号' } }
    const first = openForm(7, options)
    await type(first.form, '明天上午体检')
    await change(first.form.formData, { idcard: '3400' })
    const reply = deferred<Reply>()
    const sent = sending(first.form, () => reply.promise)
    first.form.$page.isLeft = true
    first.close()
    const { form, notice } = openForm(7, options)
    expect([form.isSending, isLocked(form.$page), notice()]).toEqual([true, true, undefined])
    await nextTick()
    reply.resolve(outcome)
    await sent
    await nextTick()
    expect([form.isSending, isLocked(form.$page), form.formData.content]).toEqual([false, false, content])
    const isRefused = outcome.status !== 200
    expect(notice()?.text).toBe(isRefused ? '已恢复上次未提交的内容，请重新填写身份证号' : undefined)
    unsentOf(form)?.settle()
  })
})

it('says what came back also after the page has read its record again', async () => {
  const first = openForm()
  await type(first.form, '明天上午体检')
  first.close()
  const { form, notice } = openForm()
  form.formData = { ...startValues().formData }
  keepUnsent(form, ['formData', 'files'], { about: [7], secret: ['idcard'] })
  expect([form.formData.content, notice()?.text]).toEqual(['明天上午体检', '已恢复上次未提交的内容'])
})

describe('an editor takes over what others have changed', () => {
  const newest = { formData: { title: '后天通知', content: '带饭盒' }, files: [{ url: '/uploads/2.jpg' }] }

  it('in the fields that the person left alone', async () => {
    const { form } = openForm()
    await type(form, '明天上午体检')
    const ask = vi.fn(async () => undefined)
    expect(await unsentOf(form)?.update({ formData: { title: '后天通知', content: '' } }, ask)).toBe(true)
    expect(form.formData).toMatchObject({ title: '后天通知', content: '明天上午体检' })
    expect(ask).not.toHaveBeenCalled()
  })

  it.each([
    ['own', { title: '后天通知', content: '明天上午体检' }, newest.files],
    ['stored', newest.formData, newest.files],
    [undefined, { title: startValues().formData.title, content: '明天上午体检' }, []],
  ] as const)('and asks about a field that both have changed: %s', async (answer, formData, files) => {
    const { form } = openForm()
    await type(form, '明天上午体检')
    const ask = vi.fn(async () => answer)
    expect(await unsentOf(form)?.update(newest, ask)).toBe(answer !== undefined)
    expect(ask).toHaveBeenCalledWith([{ path: 'formData.content', own: '明天上午体检', stored: '带饭盒' }])
    expect(form.formData).toMatchObject(formData)
    expect(form.files).toEqual(files)
  })

  it('and adds to the list that both have added to', async () => {
    const { form } = openForm()
    dispatchEvent(new Event('keydown'))
    form.files = [{ url: '/uploads/1.jpg' }]
    await nextTick()
    const ask = vi.fn(async () => undefined)
    expect(await unsentOf(form)?.update(newest, ask)).toBe(true)
    expect(form.files).toEqual([{ url: '/uploads/2.jpg' }, { url: '/uploads/1.jpg' }])
  })
})

it('takes out a part that was only added while editing', async () => {
  const { form, close } = openForm()
  await type(form, '明天上午体检')
  await change(form.formData, { class5: '带水杯' })
  close()
  const { form: again, tap } = openForm()
  expect(again.formData).toHaveProperty('class5', '带水杯')
  await tap('不要了')
  expect(again.formData).toStrictEqual(startValues().formData)
})

it('brings back that a field of a stored record was emptied, but no blank form', async () => {
  for (const stored of [true, false]) {
    const { form, close } = openForm(7, { stored })
    await type(form, '')
    form.formData.title = ''
    await nextTick()
    close()
    const { form: again, notice } = openForm(7, { stored })
    expect([again.formData.title, Boolean(notice())]).toEqual(stored ? ['', true] : ['12月27日通知', false])
    unsentOf(again)?.settle()
  }
})

it('forgets a change that the stored record holds by now', async () => {
  const { form, close } = openForm()
  await type(form, '明天上午体检')
  close()
  const { page } = mountPage({ data: () => ({ formData: { content: '明天上午体检' } }) })
  const stored = page as typeof page & { formData: object }
  keepUnsent(stored, ['formData'], { about: [7] })
  expect(noticesIn(page.$page)).toEqual([])
  expect(storage.get(ITEM)).toBeUndefined()
})

it('stores nothing that the person did not do, nor after they signed out', async () => {
  const { form, close } = openForm()
  form.formData.content = '默认内容'
  await nextTick()
  vi.advanceTimersByTime(SAVE_DELAY)
  expect(storage.get(ITEM)).toBeUndefined()
  await type(form, '明天上午体检')
  forgetTyped('usr1')
  signIn()
  close()
  expect(storage.get(ITEM)).toBeUndefined()
})

it('leaves the default person, who is chosen only once, when a form is emptied', async () => {
  const { form } = openForm(7, { whose: ['formData.title'] }, '')
  await type(form, '明天上午体检')
  form.formData.title = '陆嘉树'
  await nextTick()
  unsentOf(form)?.empty()
  expect(form.formData).toMatchObject({ title: '陆嘉树', content: '' })
})

it('stays with the person whom it concerns, whoever is chosen by default the next time', async () => {
  const open = (child: string) => {
    const { page, close } = mountPage({ data: () => ({ formData: { child, reason: '' } }) })
    const form = page as typeof page & { formData: { child: string; reason: string } }
    keepUnsent(form, ['formData'], { whose: ['formData.child'] })
    const give = async (reason: string) => {
      dispatchEvent(new Event('keydown'))
      form.formData.reason = reason
      await nextTick()
      close()
    }
    return { form, close, give }
  }
  await open('陆子墨').give('发烧')
  const later = open('')
  noticesIn(later.form.$page)[0].actions[0].run()
  expect(later.form.formData).toEqual({ child: '陆子墨', reason: '' })
  later.close()
  await open('陆子墨').give('发烧')
  const { form, give } = open('陆可心')
  expect(form.formData).toEqual({ child: '陆子墨', reason: '发烧' })
  await give('')
  expect(open('陆可心').form.formData).toEqual({ child: '陆可心', reason: '' })
})

it('waits through an expired session for its member', async () => {
  const { form, close } = openForm()
  await type(form, '明天上午体检')
  signIn()
  close()
  signIn('usr1')
  expect(openForm().form.formData.content).toBe('明天上午体检')
})

it('keeps what is typed when the record is loaded again', async () => {
  const { form } = openForm()
  await type(form, '明天上午体检')
  form.formData = { ...startValues().formData, title: '新标题' }
  keepUnsent(form, ['formData', 'files'], { about: [7] })
  expect(form.formData).toMatchObject({ title: '新标题', content: '明天上午体检' })
})

it.each<[string, string, Reply, boolean]>([
  ['is dropped once it has arrived', '明天上午体检', { status: 200 }, false],
  ['is dropped when it was emptied by hand', '', { status: 400 }, false],
  ['stays after a refusal', '明天上午体检', { status: 400 }, true],
  ['stays when the answer is lost', '明天上午体检', { isLost: true }, true],
])('%s', async (_, content, reply, isKept) => {
  const { form, close } = openForm()
  await type(form, content)
  await sending(form, async () => reply)
  // As pages do, empty the form after a success.
  if (reply.status === 200) form.formData.content = ''
  await nextTick()
  close()
  expect(storage.get(ITEM) !== undefined).toBe(isKept)
})
