/*
 * Checks how article lists search and pick pictures, and how the editors load, keep, send and
 * delete an article. The editor tests run the component's logic without a template, against a
 * mocked service that shows one record and refuses everything else. User, school and drafts live
 * in the shared store, which is reset before each of these tests; within a test, drafts outlive a
 * closed page, and several cases rely on that.
 */
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { defineComponent, nextTick } from 'vue'
import type { Reply } from '@/lib/http'
import { events as bus } from '@/runtime/events'
import { feedback } from '@/runtime/feedback'
import { listenFor } from '@/runtime/pages/hooks'
import { $uStore, state } from '@/store'
import { mountPage } from '../page.fixture'
import { dateSearch, getImages, stripOf, toRow, type Article } from './article'
import { articleEditor, isOwn, type ArticleKind } from './editor'
import { newsEditor } from './news-editor'

// A date with hyphens searches its month, one with slashes only its year. A bare "2024" doesn't
// count as a date, and the "#" forces a title search and is removed.
test.each([
  ['2024-05-12', { yearmonth: '2024-5' }],
  ['2024/5/12', { year: '2024' }],
  ['2024', { title: '2024' }],
  ['#2024-05-12', { title: '2024-05-12' }],
  ['', {}],
])('searching "%s"', (text, fields) => expect(dateSearch(text)).toEqual(fields))

test('pictures come from the text, else from the files, and turn once each', () => {
  // Entries are separated by "|", each an address, a comma and a display name. The PDF comes
  // first, so the picture has to be searched for.
  const attach = '/a.pdf,名单.pdf|/b.jpg,合影.jpg'
  expect([getImages({ content: '<img src="/c.png">', attach }), getImages({ attach })]).toEqual([
    '/c.png',
    '/b.jpg',
  ])
  // Row 1 has no picture and drops out; rows 2 and 3 share "/b.jpg", so only the first of them
  // stays.
  const rows = [{ id: 1 }, { id: 2, attach }, { id: 3, attach }].map((row) => toRow(row))
  expect(stripOf(rows).map(({ id }) => id)).toEqual([2])
})

describe('the editor', () => {
  // `type_id` is text here, while the kind's `types` below use the number 31. `mem_code` matches
  // the signed-in user, who is thus the author.
  const RECORD = {
    id: 5,
    title: '开会',
    content: '<p>周五</p>',
    type_id: '31',
    upfrom: 41,
    attach: '/a.pdf,名单.pdf',
    mem_code: 'usr1',
  }
  const lastToast = () => vi.mocked(feedback.toast).mock.lastCall?.[0].title

  beforeEach(() => {
    vi.spyOn(feedback, 'toast')
    $uStore('vuex_user.userInfo', { uniquecode: 'usr1', mem_id: 1 })
    $uStore('vuex_user.school', { id: 101 })
    $uStore('vuex_draft', {})
    localStorage.clear()
  })

  /** The service shows the record and refuses every write. */
  async function open(
    params?: Article,
    mark: object = { menuid: 843 },
    editor: typeof articleEditor | typeof newsEditor = articleEditor,
    fields: object = {},
  ) {
    // Loading counts as a call, too: an opened record has already made one before a test does
    // anything.
    const send = vi.fn(async (action: string, _params: object): Promise<Reply<unknown>> =>
      action === 'view' ? { status: 200, data: RECORD } : { status: 400, msg: '稍后再试' },
    )
    const events: ArticleKind['events'] = { add: 'addData', update: 'updateData', delete: 'delData' }
    const kind: ArticleKind = {
      send,
      list: async () => ({}),
      events,
      mark: { ...mark },
      hasAttachments: true,
      fields: { ...fields },
      types: [{ value: 31, text: '通知' }],
    }
    const mounted = mountPage(defineComponent({ extends: editor, render: () => null }))
    const page = mounted.page as InstanceType<typeof articleEditor>
    page.choices = { type_id: 0, upfrom: 0 }
    page.openArticle(kind, params)
    // With `params`, waits until the record has loaded; without, there is nothing to load and the
    // page must stay empty.
    await vi.waitFor(() => expect(Boolean(page.detaildata)).toBe(Boolean(params)))
    await nextTick()
    return { page, send, close: mounted.close }
  }

  test('the code decides who the author is', () => {
    // A code, if present, outweighs `mem_id` in both directions. Without one the ids are compared,
    // "1" being equal to 1; with neither, the article isn't the user's.
    expect(
      [{ mem_id: 2, mem_code: 'usr1' }, { mem_id: 1, mem_code: 'usr2' }, { mem_id: '1' }, {}].map(isOwn),
    ).toEqual([true, false, true, false])
  })

  test('a change is kept through a refusal, and comes back in its own menu only', async () => {
    const { page, close } = await open({ id: 5 })
    // Stands for the user's typing, which comes before the change to the field.
    dispatchEvent(new Event('keydown'))
    Object.assign(page, { isedit: true, title: '改期' })
    await page.submit()
    expect([lastToast(), page.backFlag]).toEqual(['稍后再试', false])
    close()
    // Opening and closing the form for a new record in between changes nothing.
    ;(await open()).close()
    // The same record without the menu's mark shows the stored title, not the draft.
    expect((await open({ id: 5 }, {})).page.title).toBe('开会')

    const { page: again } = await open({ id: 5 })
    expect([again.title, again.isedit, again.backFlag]).toEqual(['改期', true, false])
    // Typing the stored title again leaves no difference, so the draft disappears and the page can
    // be left freely.
    dispatchEvent(new Event('keydown'))
    again.title = '开会'
    await nextTick()
    expect([state.vuex_draft, again.backFlag]).toEqual([{}, true])
  })

  test('a correction leaves a record in its school year, and with its readers', async () => {
    const { page } = await open({ id: 5 })
    // Defaults that differ from the record in each field, so that a default left standing would
    // show.
    page.choices = { scope: 0, year: '2026-2027', semester: 0 }
    const choices = { scope: 2, year: '2024-2025', semester: 1 }
    page.getDataDeal(page.kind!, { ...RECORD, ...choices })
    expect(page.choices).toEqual(choices)
  })

  test('nothing is sent unchanged; the last file leaves as an empty text, and the source stays', async () => {
    const { page, send } = await open({ id: 5 })
    await page.submit()
    // The single call is the one that loaded the record.
    expect([lastToast(), send.mock.calls.length]).toEqual(['无需更新', 1])
    page.attach = []
    await page.submit()
    expect(send).toHaveBeenLastCalledWith(
      'update',
      expect.objectContaining({ id: 5, attach: '', upfrom: 41 }),
    )
  })

  test('what is begun for one department stays out of the others', async () => {
    // The mark is the same each time; only `depart` tells the drafts apart.
    const begin = (depart: number) => open(undefined, {}, articleEditor, { depart })
    const { page, close } = await begin(51)
    dispatchEvent(new Event('keydown'))
    page.title = '述职安排'
    await nextTick()
    close()
    expect((await begin(52)).page.title).toBe('')
    expect((await begin(51)).page.title).toBe('述职安排')
  })

  test('an article that is gone although the answer got lost leaves the list', async () => {
    vi.spyOn(feedback, 'modal').mockResolvedValue({ errMsg: '', confirm: true, cancel: false })
    const { page, send } = await open({ id: 5 })
    const leaveWith = vi.spyOn(page, 'leaveWith').mockReturnValue()
    // Only the next request gets no answer. Whether the record was deleted is then unknown, so the
    // page must stay.
    send.mockResolvedValueOnce({ isLost: true })
    await page.delitem()
    expect(leaveWith).not.toHaveBeenCalled()
    // Now the service says that the record doesn't exist, which counts as a successful deletion.
    send.mockResolvedValue({ status: 400, msg: '记录不存在' })
    await page.delitem()
    await vi.waitFor(() => expect(leaveWith).toHaveBeenCalledWith('delData', { ids: 5 }))
  })

  test('a bureau notice of the same number reloads the news, and no other article', async () => {
    const editors = [await open({ id: 5 }, {}, newsEditor), await open({ id: 5 }, {})]
    // `listenFor` returns the function that ends the listening, so no page hears the bus after
    // this test.
    for (const { page } of editors) onTestFinished(listenFor(page))
    bus.emit('server-message', { type: 'BureauNotice', id: '4,5' })
    // The id is a list that includes 5. Both pages loaded once; only the news editor loads again.
    expect(editors.map(({ send }) => send.mock.calls.length)).toEqual([2, 1])
  })

  test('a new record names what is missing, and never asks on leaving', async () => {
    const { page, send } = await open()
    const toasts = []
    // The values add up over the rounds: nothing, then a title, then title and content. The type
    // is still 0 in the last one.
    for (const typed of [{}, { title: '开会' }, { content: '<p>周五</p>' }]) {
      Object.assign(page, typed)
      await page.submit()
      toasts.push(lastToast())
    }
    expect(toasts).toEqual(['标题不可为空', '内容不能为空', '类型不能为空'])
    expect([send.mock.calls, page.backFlag]).toEqual([[], true])
  })
})
