import { beforeEach, describe, expect, it, vi } from 'vitest'
import { h, nextTick } from 'vue'
import { noticesIn } from '@/kit/kept/kept'
import type { Paged, Reply } from '@/lib/http'
import { feedback } from '@/runtime/feedback'
import { board } from '@/runtime/feedback/board'
import { pages } from '@/runtime/pages'
import { storage } from '@/runtime/storage'
import { $uStore } from '@/store'
import { deferred, mountPage } from '../page.fixture'
import { openForm, saveForm, sendForm } from './form'
import { unsentOf } from './keep'
import type { FormSpec } from './spec'

interface Letter {
  id?: number
  create_time?: number
  title: string
  text: string
}

type Fields = { formData: { title: string; text: string } }
type Spec = FormSpec<Fields, Letter, Letter, unknown>

const LETTER = { id: 7, title: '东门', text: '放学时车多' }
const fields = (row?: Letter): Fields => ({ formData: { title: row?.title ?? '', text: row?.text ?? '' } })

beforeEach(() => {
  localStorage.clear()
  $uStore('vuex_user.userInfo', { uniquecode: 'usr1' })
  board.toast = undefined
})

const settle = () => new Promise((resolve) => setTimeout(resolve))

const field = document.body.appendChild(document.createElement('textarea'))

/** Opens a form for letters. The requests are in `sent`, with their names. */
function open(spec: Partial<Spec> = {}) {
  const { page, close } = mountPage({ data: fields })
  const form = page as typeof page & Fields
  const emit = vi.fn()
  Object.assign(page, { eventChannel: { emit } })
  const sent: [string, Letter, number?][] = []
  const line = { isCut: false }
  const answer =
    (name: string) =>
    async (letter: Letter, row?: Letter): Promise<Reply<unknown>> => {
      if (line.isCut) return { isLost: true }
      sent.push([name, letter, row?.id])
      return { status: 200, msg: '提交成功', data: 1 }
    }
  const type = async (changes: Partial<Letter>) => {
    field.dispatchEvent(new Event('input', { bubbles: true }))
    Object.assign(form.formData, changes)
    await nextTick()
  }
  const start = (more: Partial<Spec> = {}) =>
    openForm(form, {
      about: [undefined],
      fields,
      record: ({ formData }) => ({ ...formData }),
      add: answer('add'),
      list: undefined,
      read: undefined,
      change: answer('change'),
      ...spec,
      ...more,
    })
  start()
  return { form, close, emit, line, sent, start, type }
}

it('fails if it was never opened, rather than sending without protection', async () => {
  await expect(saveForm(mountPage().page)).rejects.toThrow('openForm')
})

it('loads its record, changes only what was changed, and tells the opener what was sent', async () => {
  const stored = { ...LETTER }
  const { emit, form, sent, type } = open({
    about: [7],
    read: async () => ({ status: 200, data: { ...stored } }),
  })
  await vi.waitFor(() => expect(form.formData.title).toBe('东门'))
  await type({ title: '西门' })
  stored.text = '车少'
  await saveForm<unknown, Letter>(form, { event: 'modifySuggest', payload: ({ record }) => record })
  expect(sent).toEqual([['change', { title: '西门', text: '车少' }, 7]])
  expect(emit).toHaveBeenCalledWith('modifySuggest', { title: '西门', text: '车少' })
})

it('says what is wrong instead of sending', async () => {
  const { form, sent } = open({ record: ({ formData }) => (formData.title ? { ...formData } : '请输入标题') })
  await saveForm(form)
  expect([sent, board.toast?.title]).toEqual([[], '请输入标题'])
})

it.each([
  ['tells the opener and closes', { note: '三年级' }, ['三年级']],
  ['stays open and can be sent again', undefined, []],
])('a form that needs data %s after a success with %j', async (_, data, told) => {
  const { emit, form } = open({ add: async () => ({ status: 200, msg: '没有修改', data }) })
  await saveForm<typeof data>(form, {
    event: 'updateData',
    payload: (reply) => reply.data?.note,
    needsData: true,
  })
  expect(emit.mock.calls).toEqual(told.map((note) => ['updateData', note]))
  expect(form.isSending).toBe(told.length > 0)
  expect(board.toast?.title).toBe('没有修改')
})

describe('a new record whose reply got lost', () => {
  const rows: Letter[] = []
  const list = async () => ({ status: 200, data: { rows, total: rows.length } })
  const written = (secondsAgo: number) => ({
    ...LETTER,
    create_time: Math.floor(Date.now() / 1000) - secondsAgo,
  })

  // The lists here hold what a test needs, and not always what was sent.
  beforeEach(() => void vi.spyOn(console, 'error').mockReturnValue())

  async function lose(failure: Reply<Paged<Letter>> = { isLost: true }) {
    const opened = open({
      list: async () => (opened.line.isCut ? failure : list()),
      names: { 'formData.title': '标题' },
    })
    await opened.type({ title: '东门', text: '放学时车多' })
    opened.line.isCut = true
    await saveForm(opened.form)
    opened.line.isCut = false
    return opened
  }

  it.each([
    ['is empty for another one once it has arrived', [LETTER], ''],
    ['still has its text if it has not', [], '东门'],
  ])('a form opened again %s', async (_, found, title) => {
    rows.splice(0, rows.length, ...found)
    const first = await lose()
    first.close()
    const { form } = open({ list })
    await vi.waitFor(() => expect(form.formData.title).toBe(title))
    expect(noticesIn(form.$page)).toHaveLength(title ? 1 : 0)
    expect(board.toast?.title).toBe(title ? undefined : '刚才的内容已经提交成功')
  })

  it.each<[string, number, () => void, Reply<Paged<Letter>>?]>([
    ['in its editor', 0, () => open({ about: [7], row: LETTER, list }).close()],
    ['after an outage', 0, () => $uStore('vuex_device.netStatus', 2)],
    ['after requests have failed', 2, () => {}],
    ['after the session was renewed', 2, () => {}, { status: 101 }],
  ])('is not offered again if somebody has corrected it %s', async (_, netStatus, happen, failure) => {
    vi.useFakeTimers()
    $uStore('vuex_device.netStatus', netStatus)
    const first = await lose(failure)
    first.close()
    rows.splice(0, rows.length, LETTER)
    await vi.advanceTimersByTimeAsync(5000)
    happen()
    await vi.advanceTimersByTimeAsync(0)
    vi.useRealTimers()
    rows.splice(0, rows.length, { ...LETTER, title: '西门' })
    const { form } = open({ list })
    await vi.waitFor(() => expect(form.formData).toEqual({ title: '', text: '' }))
  })

  it('is not stored once more by somebody who drops its text and writes it again', async () => {
    rows.splice(0, rows.length, LETTER)
    const first = await lose()
    first.close()
    const { form, sent, type } = open({ list })
    await type({})
    await nextTick()
    noticesIn(form.$page)[0].actions[0].run()
    await type({ title: '东门', text: '放学时车多' })
    await saveForm(form)
    expect([sent, board.toast?.title]).toEqual([[], '已经提交成功'])
  })

  it.each([
    ['stays', false],
    ['has left it', true],
  ])('comes into the list once the line answers, if its writer %s', async (_, isLeft) => {
    vi.useFakeTimers()
    const { form } = await lose()
    form.$page.isLeft = isLeft
    const below = { ...form.$page, $vm: mountPage().page }
    vi.spyOn(pages, isLeft ? 'current' : 'below').mockReturnValueOnce(below)
    const refreshList = vi.spyOn(below.$vm, 'refreshList').mockReturnValue()
    rows.splice(0, rows.length, LETTER)
    await vi.advanceTimersByTimeAsync(5000)
    vi.useRealTimers()
    expect(refreshList).toHaveBeenCalledOnce()
  })

  it.each([
    ['after it was withdrawn', () => rows.splice(0), undefined],
    [
      'to somebody who uses its form already, but is told',
      () => field.dispatchEvent(new Event('pointerdown', { bubbles: true })),
      '刚才的内容已经提交成功',
    ],
  ])('is offered again %s', async (_, happen, told) => {
    rows.splice(0, rows.length, LETTER)
    const first = await lose()
    first.close()
    open({ about: [7], row: LETTER, list }).close()
    const { form } = open({ list })
    happen()
    await settle()
    expect([form.formData.title, board.toast?.title]).toEqual(['东门', told])
  })

  it.each([
    ['has not arrived', '东门', '西门', ['西门']],
    ['has arrived', '西门', '西门', []],
    ['is taken back', '西门', '东门', ['东门']],
  ])('takes a correction whose reply got lost, too, if that %s', async (_, stored, title, corrections) => {
    rows.splice(0, rows.length, LETTER)
    const { form, line, sent, type } = open({ list })
    await type({ title: '东门', text: '放学时车多' })
    line.isCut = true
    await saveForm(form)
    vi.spyOn(feedback, 'actionSheet').mockResolvedValue({ errMsg: '', tapIndex: 0 })
    await type({ title: '西门' })
    await saveForm(form)
    line.isCut = false
    rows.splice(0, rows.length, { ...LETTER, title: stored })
    await type({ title })
    await saveForm(form)
    expect(sent).toEqual(corrections.map((title) => ['change', { title, text: '放学时车多' }, 7]))
  })

  it('is shown before what was written since is sent, though it was corrected in the list', async () => {
    const first = await lose()
    await first.type({ text: '放学时人多' })
    first.close()
    open({ about: [7], row: LETTER, list }).close()
    rows.splice(0, rows.length, { ...LETTER, title: '西门' })
    const { form, sent } = open({ list, names: { 'formData.title': '标题' } })
    expect(form.formData).toEqual({ title: '东门', text: '放学时人多' })
    const sheet = vi.spyOn(feedback, 'actionSheet').mockRejectedValueOnce({ errMsg: 'cancel' })
    await saveForm(form)
    expect(sheet.mock.lastCall?.[0]).toMatchObject({ content: expect.stringContaining('西门') })
    expect(sent).toEqual([])
  })

  it('is found although the app was closed before the answer', async () => {
    rows.splice(0, rows.length, LETTER)
    const answer = deferred<Reply<unknown>>()
    const add = vi.fn(() => answer.promise)
    const first = open({ list, add })
    await first.type({ title: '东门', text: '放学时车多' })
    const saved = saveForm(first.form)
    await vi.waitFor(() => expect(add).toHaveBeenCalled())
    const { item } = unsentOf(first.form)!
    const kept = storage.get(item)
    first.close()
    answer.resolve({ status: 200 })
    await saved
    storage.set(item, kept)
    const { form } = open({ list })
    expect(form.formData.title).toBe('东门')
    await vi.waitFor(() => expect(form.formData.title).toBe(''))
  })

  it.each<[string, Reply<Paged<Letter>>[]]>([
    ['before its request failed', []],
    ['before the line answered', [{ isLost: true }]],
  ])('empties the form that was opened again %s', async (_, failures) => {
    vi.useFakeTimers()
    rows.splice(0, rows.length, LETTER)
    const answer = deferred<Reply<unknown>>()
    const first = open({ list, add: () => answer.promise })
    await first.type({ title: '东门', text: '放学时车多' })
    const saved = saveForm(first.form)
    await vi.advanceTimersByTimeAsync(0)
    first.close()
    const reading = vi.fn<NonNullable<Spec['list']>>(list)
    for (const failure of failures) reading.mockResolvedValueOnce(failure)
    const { form } = open({ list: reading })
    await vi.advanceTimersByTimeAsync(0)
    expect(form.formData.title).toBe('东门')
    answer.resolve({ isLost: true })
    await saved
    await vi.advanceTimersByTimeAsync(5000)
    vi.useRealTimers()
    expect(form.formData.title).toBe('')
  })

  it('is not overwritten by a similar one, written into the form that was opened again', async () => {
    rows.splice(0, rows.length, LETTER)
    const first = await lose()
    first.close()
    const reading = vi.fn<NonNullable<Spec['list']>>(list).mockResolvedValueOnce({ isLost: true })
    const { form, sent, type } = open({ list: reading })
    await type({ text: '放学时人多' })
    const sheet = vi.spyOn(feedback, 'actionSheet').mockResolvedValueOnce({ errMsg: '', tapIndex: 1 })
    await saveForm(form)
    expect(sheet.mock.lastCall?.[0]).toMatchObject({ title: '刚才的内容已经提交成功' })
    expect(sent).toEqual([['add', { title: '东门', text: '放学时人多' }, undefined]])
  })

  it.each<[string, Partial<Letter>, [string, Letter, number?][]]>([
    ['unless it was changed', {}, []],
    ['and takes another one', { text: '人多' }, [['change', { title: '东门', text: '人多' }, 7]]],
  ])('is recognised without a secret that no list shows, %s', async (_, changes, requests) => {
    rows.splice(0, rows.length, { ...LETTER, text: '' })
    const { form, line, sent, type } = open({ list, secret: ['text'] })
    await type({ title: '东门', text: '放学时车多' })
    line.isCut = true
    await saveForm(form)
    line.isCut = false
    expect(storage.getText(unsentOf(form)!.item)).not.toContain('放学时车多')
    const sheet = vi.spyOn(feedback, 'actionSheet').mockClear().mockResolvedValue({ errMsg: '', tapIndex: 0 })
    await type(changes)
    await saveForm(form)
    expect([sent, sheet.mock.calls.length]).toEqual([requests, requests.length])
  })

  it.each([
    ['empties the form, which never stored a secret', '放学时车多', ''],
    ['leaves the form as it is after its secret was corrected', '放学时人多', '东门'],
  ])('%s', async (_, text, title) => {
    rows.splice(0, rows.length, LETTER)
    const first = open({ list, secret: ['text'] })
    await first.type({ title: '东门', text: '放学时车多' })
    first.line.isCut = true
    await saveForm(first.form)
    if (text !== LETTER.text) await first.type({ text })
    first.close()
    const { form } = open({ list, secret: ['text'] })
    await settle()
    expect(form.formData).toEqual({ title, text: '' })
  })

  it('is not taken for one that differs in a default alone', async () => {
    rows.splice(0, rows.length, { ...LETTER, title: '西门' })
    const { form, line, sent, type } = open({
      list,
      fields: (row) => fields({ title: '东门', text: '', ...row }),
    })
    await type({ text: LETTER.text })
    line.isCut = true
    await saveForm(form)
    line.isCut = false
    await saveForm(form)
    expect(sent).toEqual([again])
  })

  it.each<[string, Partial<Letter>, Letter?]>([
    ['however the service has trimmed its texts', { title: ' 东门', text: '放学时车多\n' }],
    ['by the time at which it was sent', { text: '' }],
    ['by its id, though somebody has changed it since', { text: '放学时车多' }, { ...LETTER, title: '西门' }],
  ])('is recognised %s', async (_, typed, changed) => {
    rows.splice(0)
    let time = 0
    const { form, sent, type } = open({
      list,
      record: ({ formData: { title, text } }) => ({ title, text: text || String(time++) }),
      holds: (row, letter) => row.title === letter.title && row.text === letter.text,
      async add({ title, text }) {
        rows.push({ id: 7, title: title.trim(), text: text.trim() })
        return { isLost: true }
      },
      change: undefined,
    })
    await type({ title: '东门', ...typed })
    await saveForm(form)
    await vi.waitFor(() => expect(unsentOf(form)?.lost?.id).toBe(7))
    if (changed) rows.splice(0, 1, changed)
    await saveForm(form, { notice: '等待审批' })
    expect([sent, rows.length, board.toast?.title]).toEqual([[], 1, '已经提交成功'])
  })

  it('is not sent again while nobody can tell whether it is there', async () => {
    const { form, sent, start } = await lose()
    start({ list: async () => ({ isLost: true }) })
    await saveForm(form)
    expect(sent).toEqual([])
  })

  it.each<[string, Partial<Spec>]>([
    ['its fields', {}],
    ['`holds`', { holds: (row, sent) => row.text === sent.text }],
  ])('would be named while it is developed, if nobody could find it by %s', async (_, spec) => {
    const faults = vi.spyOn(console, 'error').mockReturnValue()
    rows.splice(0, rows.length, { ...LETTER, text: '' })
    const { form, type } = open({ list, ...spec })
    await type({ title: '东门', text: '放学时车多' })
    await saveForm(form)
    await vi.waitFor(() => expect(faults.mock.lastCall?.[0]).toMatch(/differs in formData.text$/))
  })

  const again: [string, Letter, undefined] = ['add', { title: '东门', text: '放学时车多' }, undefined]

  const corrected = { title: '东门', text: '放学时人多' }
  const change = { text: corrected.text }

  it.each<[string, Letter[], Partial<Letter>, number | undefined, [string, Letter, number?][]]>([
    ['is not stored twice', [LETTER], {}, undefined, []],
    ['is recognised by a clock that is a minute slow', [written(60)], {}, undefined, []],
    ['is sent if it is not there', [], {}, undefined, [again]],
    ['is sent if only an older one is there', [written(300)], {}, undefined, [again]],
    ['is sent if only another one is there', [{ ...LETTER, title: '食堂' }], {}, undefined, [again]],
    ['takes a correction, if the user says that it is one', [LETTER], change, 0, [['change', corrected, 7]]],
    ['stays as it is beside another one', [LETTER], change, 1, [['add', corrected, undefined]]],
    ['is shown to a user who then sends nothing', [LETTER], change, -1, []],
  ])('%s', async (_, found, changes, answer, requests) => {
    rows.splice(0, rows.length, ...found)
    const { form, sent, type } = await lose()
    const sheet = vi.spyOn(feedback, 'actionSheet').mockClear()
    if (answer === -1) sheet.mockRejectedValueOnce({ errMsg: 'cancel' })
    else if (answer !== undefined) sheet.mockResolvedValueOnce({ errMsg: '', tapIndex: answer })
    await type(changes)
    await saveForm(form)
    expect(sent).toEqual(requests)
    expect(sheet.mock.calls.map(([{ content }]) => content)).toEqual(
      answer === undefined ? [] : ['标题：东门'],
    )
  })
})

it('a change whose reply got lost is no new record, however often its editor is opened', async () => {
  const editor = (row: Letter) =>
    open({ about: [7], row, read: async () => ({ status: 200, data: row }), list: async () => ({}) })
  const first = editor(LETTER)
  await first.type({ title: '西门' })
  first.line.isCut = true
  await saveForm(first.form)
  first.close()
  editor({ ...LETTER, title: '西门' }).close()
  const { lost } = unsentOf(editor({ ...LETTER, title: '西门' }).form)!
  expect([lost?.written?.length, lost?.id]).toEqual([2, undefined])
})

it('an answer goes out only if what it is about is as it was when the answer was written', async () => {
  const stored = { ...LETTER }
  const show = vi.fn()
  const { form, sent, type } = open({
    about: [7],
    row: { ...LETTER },
    read: async () => ({ status: 200, data: { ...stored } }),
    facts: ({ title }) => ({ 标题: title }),
    fields: () => ({ formData: { title: '', text: '' } }),
    record: ({ formData: { text } }) => ({ title: '', text }),
    show,
  })
  await type({ text: '已增加保安' })
  stored.title = '西门'
  const modal = vi
    .spyOn(feedback, 'modal')
    .mockResolvedValueOnce({ errMsg: '', confirm: false, cancel: true })
  expect(await sendForm(form)).toBeUndefined()
  expect(modal.mock.lastCall?.[0]).toMatchObject({ content: '标题：西门' })
  expect([show.mock.lastCall, sent]).toEqual([[stored], []])
  // From now on, the newest version counts as read.
  expect(await sendForm(form)).toMatchObject({ status: 200, record: { text: '已增加保安' }, row: stored })
  expect(modal).toHaveBeenCalledOnce()
})

it('sends what was typed about one record, even if the panel shows another by then', async () => {
  const reading = deferred<Reply<Letter>>()
  const facts = ({ text }: Letter) => ({ 内容: text })
  const { form, sent, start, type } = open({ row: LETTER, about: [7], read: () => reading.promise, facts })
  await type({ text: '人多' })
  const first = sendForm(form)
  await nextTick()
  start({ row: { id: 8, title: '食堂', text: '汤凉' }, about: [8] })
  expect(form.isSending).toBe(false)
  reading.resolve({ status: 200, data: LETTER })
  expect(await first).toMatchObject({ record: { title: '东门', text: '人多' } })
  expect(sent).toEqual([['change', { title: '东门', text: '人多' }, 7]])
  expect(form.formData.text).toBe('汤凉')
})

it.each([
  [false, undefined],
  [true, '提交成功'],
])('a form without a notice tells only those who have left it (%s) that it worked', async (isLeft, text) => {
  const { form } = open()
  form.$page.isLeft = isLeft
  await sendForm(form, { notice: '' })
  expect(board.toast?.title).toBe(text)
})

it('after a lost answer, another matter is only sent once the user has read what arrived', async () => {
  const fieldsOf = ({ type, place } = { type: 0, place: '' }) => ({ formData: { type, place } })
  const labels = [
    { name: 'type', label: '类型:', textOf: (type: number) => ['水电', '设备'][type] },
    { name: 'place', label: '地点' },
  ]
  const rows = { data: () => ({ rows: labels }), methods: { validate: async () => ({}) }, render: () => null }
  const { page } = mountPage({ data: fieldsOf, render: () => h(rows, { ref: 'form' }) })
  const form = page as typeof page & ReturnType<typeof fieldsOf>
  const reports: ReturnType<typeof fieldsOf>['formData'][] = []
  const add = vi.fn(async (report: (typeof reports)[number]) => {
    reports.push({ ...report })
    return { status: undefined, isLost: true as const, msg: '请检查网络是否正常' }
  })
  openForm(form, {
    about: ['report'],
    fields: fieldsOf,
    record: ({ formData }) => formData,
    add,
    list: async () => ({ status: 200, data: { rows: reports, total: reports.length } }),
  })
  const fillIn = async (report: (typeof reports)[number]) => {
    dispatchEvent(new Event('keydown'))
    form.formData = report
    await form.$nextTick()
  }
  await fillIn({ type: 1, place: '操场' })
  await saveForm(form)
  await fillIn({ type: 0, place: '图书馆' })
  const sheet = vi.spyOn(feedback, 'actionSheet').mockRejectedValueOnce({ errMsg: 'cancel' })
  await saveForm(form)
  expect(sheet.mock.lastCall?.[0]).toMatchObject({
    content: expect.stringContaining('类型：设备\n地点：操场'),
  })
  expect(add).toHaveBeenCalledOnce()
})

it.each<[string, string, number[]]>([
  ['is published, though its other button is tapped meanwhile', '期末总结', [1, 1]],
  ['can become a draft again after a first try to publish it', '期末总结', [1, 0]],
  ['is shown first, if somebody has corrected it', '期末大总结', []],
])('a draft whose reply got lost %s', async (_, title, sent) => {
  const fieldsOf = ({ title } = { title: '' }) => ({ formData: { title } })
  const { page } = mountPage({ data: fieldsOf })
  const form = page as typeof page & ReturnType<typeof fieldsOf>
  const change = vi.fn<() => Promise<Reply<unknown>>>(async () => ({ status: 200 }))
  const row = { id: 5, title: '期末总结' }
  const sheet = vi.spyOn(feedback, 'actionSheet').mockRejectedValue({ errMsg: 'cancel' })
  openForm(form, {
    about: ['task'],
    fields: fieldsOf,
    record: ({ formData }, _row, status) => ({ ...formData, status }),
    add: async () => ({ isLost: true as const }),
    list: async () => ({ status: 200, data: { rows: [row], total: 1 } }),
    read: undefined,
    holds: (row, { title }) => row.title === title,
    change,
  })
  dispatchEvent(new Event('keydown'))
  form.formData.title = '期末总结'
  await form.$nextTick()
  await saveForm(form, { choice: 0 })
  await settle()
  row.title = title
  // The answer to the first try to publish it gets lost, too.
  change.mockResolvedValueOnce({ isLost: true })
  await saveForm(form, { choice: 1 })
  const last = sent.at(-1)
  if (last !== undefined)
    await Promise.all([saveForm(form, { choice: last }), saveForm(form, { choice: 1 - last })])
  expect(change.mock.calls).toEqual(sent.map((status) => [{ title, status }, row]))
  expect(sheet).toHaveBeenCalledTimes(sent.length ? 0 : 1)
})

describe('a correction of a record whose reply got lost', () => {
  const rows: Letter[] = []
  const stored: Reply<unknown> = { status: 200, msg: '提交成功', data: 1 }
  const replies: Reply<unknown>[] = []

  /** The first reply is always lost. */
  async function correct(...later: Reply<unknown>[]) {
    rows.splice(0)
    replies.splice(0, replies.length, { isLost: true }, ...later)
    const { form, type } = open({
      list: async () => ({ status: 200, data: { rows, total: rows.length } }),
      async add(letter) {
        rows.push({ ...letter, id: rows.length + 7 })
        return replies.shift() ?? stored
      },
      async change(letter, row) {
        if (replies[0]?.status !== 400)
          Object.assign(
            rows.find(({ id }) => id === row.id)!,
            letter,
          )
        return replies.shift() ?? stored
      },
    })
    await type({ title: '东门', text: '放学时车多' })
    await saveForm(form)
    await type({ text: '放学时人多' })
    await saveForm(form)
    return form
  }

  it('stores no second record if its own reply is lost, too', async () => {
    const sheet = vi.spyOn(feedback, 'actionSheet').mockResolvedValue({ errMsg: '', tapIndex: 0 })
    await saveForm(await correct({ isLost: true }))
    expect(rows).toEqual([{ id: 7, title: '东门', text: '放学时人多' }])
    expect(sheet).toHaveBeenCalledTimes(1)
  })

  it('can be sent as another record if the service refuses it', async () => {
    const sheet = vi.spyOn(feedback, 'actionSheet').mockResolvedValueOnce({ errMsg: '', tapIndex: 0 })
    const form = await correct({ status: 400, msg: '已经受理' })
    sheet.mockResolvedValueOnce({ errMsg: '', tapIndex: 1 })
    await saveForm(form)
    expect(rows.map(({ text }) => text)).toEqual(['放学时车多', '放学时人多'])
  })
})
