import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { feedback } from './feedback'
import { board } from './feedback/board'
import { pages } from './pages'

vi.mock('./pages', () => ({ pages: { current: vi.fn(), onClose: vi.fn() } }))

const stopClose = vi.fn()
/** Acts as the phone's back key: closes what was opened last. */
let pressBack = () => {}

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  stopClose.mockClear()
  vi.mocked(pages.onClose).mockImplementation((close) => {
    pressBack = close
    return stopClose
  })
})

afterEach(() => {
  feedback.hideToast()
  feedback.hideLoading()
  vi.useRealTimers()
})

const frame = () => new Promise((resolve) => requestAnimationFrame(resolve))

/** Taps a button, and waits for it if one dialog is just replacing another. */
async function press(name: string): Promise<void> {
  for (let tries = 0; tries < 20; tries++) {
    const button = [...document.querySelectorAll('button')].find(
      ({ textContent }) => textContent.trim() === name,
    )
    if (button) return button.click()
    await frame()
  }
  throw new Error(`no button "${name}"`)
}

it('withdraws a question, open or waiting, without touching the others', async () => {
  const [first, second] = [new AbortController(), new AbortController()]
  const answers = [
    feedback.modal({ title: '一', signal: first.signal }),
    feedback.modal({ title: '二', signal: second.signal }),
    feedback.modal({ title: '三' }),
  ]
  second.abort()
  expect(board.dialogs.map((dialog) => dialog.title)).toEqual(['一', '三'])
  first.abort()
  await press('确定')
  expect((await Promise.all(answers)).map(({ confirm }) => confirm)).toEqual([false, false, true])
})

describe('toast and loading', () => {
  it('shows each for its own time, whatever the other does', () => {
    feedback.loading({ title: '加载中...', mask: true })
    feedback.toast({ title: '已保存', duration: 1000 })
    vi.advanceTimersByTime(999)
    expect(board.toast?.title).toBe('已保存')
    vi.advanceTimersByTime(1)
    expect(board.toast).toBeUndefined()
    expect(board.loading).toMatchObject({ title: '加载中...', mask: true })
    feedback.toast({ title: '再来' })
    feedback.hideLoading()
    expect(board.toast?.title).toBe('再来')
  })

  it('gives a newer toast its full time and a newer indicator its own end', () => {
    feedback.toast({ title: 'a', duration: 1000 })
    feedback.loading({ title: 'a', duration: 1000 })
    vi.advanceTimersByTime(900)
    feedback.toast({ title: 'b', duration: 1000 })
    feedback.loading({ title: 'b' })
    vi.advanceTimersByTime(900)
    expect(board.toast?.title).toBe('b')
    vi.advanceTimersByTime(60000)
    expect(board.toast).toBeUndefined()
    expect(board.loading?.title).toBe('b')
  })

  it('keeps news beside the toasts of the page that is open by now', () => {
    feedback.toast({ title: '加载失败' })
    feedback.news('请假：没有收到回复')
    feedback.toast({ title: '请检查网络是否正常' })
    feedback.hideToast()
    feedback.toast({ title: '已撤消' })
    vi.advanceTimersByTime(2999)
    expect(board.news?.title).toBe('请假：没有收到回复')
    vi.advanceTimersByTime(1)
    expect(board.news).toBeUndefined()
  })

  it('hides an indicator for the request that showed it, but not a newer one', () => {
    const hideFirst = feedback.loading({ title: 'a' })
    const hideSecond = feedback.loading({ title: 'b' })
    hideFirst()
    expect(board.loading?.title).toBe('b')
    hideSecond()
    expect(board.loading).toBeUndefined()
  })
})

describe('dialogs', () => {
  it('has toasts move above it, whichever came first', async () => {
    feedback.toast({ title: '已复制' })
    expect(board.toast?.place).toBeUndefined()
    const answer = feedback.modal({ title: '一', confirmText: '知道了' })
    expect(board.toast?.place).toBe('high')
    feedback.toast({ title: '网络已断开' })
    feedback.takeReason()
    expect(board.toast?.place).toBe('high')
    await press('知道了')
    await answer
    feedback.toast({ title: '已保存' })
    expect(board.toast?.place).toBeUndefined()
  })

  it('asks one question after the other and loses none', async () => {
    const first = feedback.modal({ title: '一', content: '甲', confirmText: '好' })
    const second = feedback.actionSheet({ itemList: ['苹果', '梨'] })
    const third = feedback.modal({ title: '三', editable: true, content: '旧名' })
    await press('好')
    expect(await first).toEqual({ errMsg: 'showModal:ok', confirm: true, cancel: false })
    await press('梨')
    expect(await second).toEqual({ errMsg: 'showActionSheet:ok', tapIndex: 1 })
    await press('确定')
    expect(await third).toMatchObject({ confirm: true, content: '旧名' })
    expect(board.dialogs).toHaveLength(0)
    expect(stopClose).toHaveBeenCalledTimes(3)
  })

  it('takes the back key as a cancel of the visible one alone', async () => {
    const sheet = feedback.actionSheet({ itemList: ['苹果'] })
    const modal = feedback.modal({ title: '三' })
    pressBack()
    await expect(sheet).rejects.toEqual({ errMsg: 'showActionSheet:fail cancel' })
    expect(board.dialogs).toHaveLength(1)
    pressBack()
    expect(await modal).toMatchObject({ confirm: false, cancel: true })
  })
})

it('rejects a preview without pictures', async () => {
  await expect(feedback.previewImage({ urls: [] })).rejects.toHaveProperty('errMsg')
})
