/*
 * Mounts the board with fake 2D contexts, plays pointer events on its upper canvas, and compares
 * the shapes recorded there with the expected text. `beforeEach` replaces `getContext`, so each
 * context the board asks for lands in `sheets`; `open` then takes the last two as `paper` and
 * `film`, which works only if the board asks for the lower canvas first. Tests act through `draw`,
 * `touch` and the exposed methods, and read the results from `told`, the contexts and the storage.
 * The functions that compute positions are checked directly.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { feedback } from '@/runtime/feedback'
import { media } from '@/runtime/media'
import { storage } from '@/runtime/storage'
import { show } from '../testing'
import { barStyle, boardStyle, isPart, quadrantOf, sideOf } from './place'
import QorMark from './qor-mark.vue'

/**
 * The thirds of this width are whole numbers, 100 and 200, which the test of `sideOf` uses as its
 * limits.
 */
const WIDTH = 300
const shown: ReturnType<typeof show>[] = []

/** Records what is drawn; '' means that the canvas was cleared. */
class FakeContext {
  canvas = document.createElement('canvas')
  /**
   * Clearing replaces this list with an empty one, so it holds what is visible now and not a
   * history of all drawing.
   */
  drawn: string[] = []
  private path = ''
  beginPath = () => (this.path = '')
  moveTo = (x: number, y: number) => (this.path += `${x},${y}`)
  /**
   * Rounding hides the tiny extra length that starts each line, so a line from 10,0 to 10,50 is
   * recorded as "10,0 10,0 10,50".
   */
  lineTo = (x: number, y: number) => (this.path += ` ${Math.round(x)},${Math.round(y)}`)
  rect = (...sides: number[]) => (this.path += `rect ${sides}`)
  arc = (x: number, y: number, radius: number) => (this.path += `circle ${x},${y},${radius}`)
  stroke = () => this.drawn.push(this.path)
  fill = () => this.drawn.push(`filled ${this.path}`)
  clearRect = () => (this.drawn = [])
  scale = vi.fn()
  /**
   * The bytes are the same whatever was drawn, so they can't show whether the canvas is empty.
   */
  getImageData = (_x: number, _y: number, width: number, height: number) => ({
    width,
    height,
    data: [0, 255],
  })
}

let sheets: FakeContext[]

beforeEach(() => {
  sheets = []
  // Makes a new context at each call, even for the same canvas, whereas a browser would return the
  // first one again.
  const sheet = () => {
    sheets.push(new FakeContext())
    return sheets.at(-1) as unknown as CanvasRenderingContext2D
  }
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockImplementation(sheet as never)
  // Each element has this size whatever its style. That is why the exit test expects a width of
  // 300px although its `rect` asks for 200.
  vi.spyOn(HTMLElement.prototype, 'clientWidth', 'get').mockReturnValue(WIDTH)
  vi.spyOn(HTMLElement.prototype, 'clientHeight', 'get').mockReturnValue(400)
  vi.spyOn(feedback, 'toast').mockReturnValue()
})
afterEach(() => {
  // Boards are closed before the storage is emptied, so that nothing they might write on closing
  // reaches the next test.
  for (const board of shown.splice(0)) board.close()
  localStorage.clear()
})

async function open(props: Record<string, unknown> = {}) {
  const told = { stepChanged: vi.fn(), exit: vi.fn(), clear: vi.fn(), end: vi.fn() }
  const listeners = {
    onStepChanged: told.stepChanged,
    onExit: told.exit,
    onClear: told.clear,
    onEnd: told.end,
  }
  const board = show(QorMark, { ...listeners, ...props })
  shown.push(board)
  await board.set({})
  // A test may open several boards, and each adds its contexts at the end of `sheets`.
  const [paper, film] = sheets.slice(-2)
  const finger = board.find('canvas + canvas')
  const touch = (type: string, [clientX, clientY]: number[]) =>
    finger.dispatchEvent(new PointerEvent(type, { clientX, clientY, isPrimary: true, pointerId: 1 }))
  // The finger is lifted at the last point, or at the start if there is only one, which makes a
  // tap.
  const draw = async (...[start, ...rest]: number[][]) => {
    touch('pointerdown', start)
    for (const point of rest) touch('pointermove', point)
    touch('pointerup', rest.at(-1) ?? start)
    await board.set({})
  }
  return { ...board, vm: board.vm as unknown as InstanceType<typeof QorMark>, told, paper, film, draw, touch }
}

describe('drawing', () => {
  it('forgets what was taken back once something new is drawn', async () => {
    const { vm, draw, paper, told } = await open({ shape: 'line' })
    for (const x of [10, 20, 30]) await draw([x, 0], [x, 50])
    vm.repeal()
    vm.repeal()
    // Two of three steps were taken back, so the new stroke replaces those at 20 and 30. Two
    // strokes are left and `curStep` is 1, the last one, so the `redo` that follows changes
    // nothing.
    await draw([90, 0], [90, 50])
    vm.redo()
    expect(paper.drawn).toEqual(['10,0 10,0 10,50', '90,0 90,0 90,50'])
    expect(told.stepChanged).toHaveBeenLastCalledWith({ curStep: 1, len: 2 })
    vm.repeal()
    vm.repeal()
    expect([vm.curStep, paper.drawn]).toEqual([-1, []])
    vm.redo()
    expect(paper.drawn).toEqual(['10,0 10,0 10,50'])
  })

  // All are dragged from 100,50 to 20,10. The rectangle must start at the smaller corner, 20,10,
  // and measure 80 by 40; the circle has its centre halfway, at 60,30. The point 70,70 on the way
  // leaves no trace, because these shapes keep only their start and latest end.
  it.each([
    ['rect', 'filled rect 20,10,80,40'],
    ['hollow-rect', 'rect 20,10,80,40'],
    ['line', '100,50 100,50 20,10'],
    ['hollow-circle', `circle 60,30,${Math.hypot(80, 40) / 2}`],
  ])('keeps a %s that grows up and left under the finger', async (shape, drawn) => {
    const { draw, touch, paper, film } = await open({ shape })
    await draw([100, 50], [70, 70], [20, 10])
    expect([paper.drawn, film.drawn]).toEqual([[drawn], []])
    // This stroke isn't finished. Each move wipes the film before drawing, so two moves leave one
    // shape there, and the paper still has only the first stroke.
    touch('pointerdown', [0, 0])
    touch('pointermove', [9, 9])
    touch('pointermove', [5, 5])
    // Only the shape under the finger is redrawn.
    expect([paper.drawn.length, film.drawn.length]).toEqual([1, 1])
  })

  it('takes every point between two pictures of the screen', async () => {
    const { touch, vm, find } = await open()
    touch('pointerdown', [0, 0])
    const move = new PointerEvent('pointermove', { clientX: 3, clientY: 3, isPrimary: true })
    // The browser can merge several moves into one event. Without reading the merged ones, the
    // curve would jump from 0 to 3 and lose the points 1 and 2.
    const passed = [1, 2, 3].map((x) => new PointerEvent('pointermove', { clientX: x, clientY: x }))
    find('canvas + canvas').dispatchEvent(Object.assign(move, { getCoalescedEvents: () => passed }))
    // A cancelled touch still finishes the stroke, but its own position isn't added to the points.
    touch('pointercancel', [0, 0])
    const points = [0, 1, 2, 3].map((x) => ({ x, y: x }))
    expect(vm.saveStorage()).toEqual([{ shape: 'curve', lineColor: 'red', lineWidth: 5, points }])
  })

  it('tells whether anything can be seen', async () => {
    const { vm, draw } = await open()
    expect(await vm.isDraw()).toEqual({ isdraw: false })
    await draw([1, 1])
    expect(await vm.isDraw()).toMatchObject({ isdraw: true, height: 400 })
    // With `false` only the picture goes: the stroke stays in the list, so `curStep` is still 0
    // while `isDraw` says no.
    void vm.clearBoard(false)
    expect([await vm.isDraw(), vm.curStep]).toEqual([{ isdraw: false }, 0])
  })
})

describe('leaving', () => {
  const question = (confirm: boolean) =>
    vi.spyOn(feedback, 'modal').mockResolvedValue({ errMsg: '', confirm, cancel: !confirm })

  it('tells the strokes, and a picture if there are any', async () => {
    vi.spyOn(media, 'exportCanvas').mockResolvedValue('blob:drawn')
    const { vm, draw, told } = await open({ rect: { left: 5, width: 200 }, rectfix: { left: 3 } })
    await vm.exit()
    const style = { left: '8px', top: '0px', width: '300px', height: '400px' }
    expect(told.exit).toHaveBeenLastCalledWith({ style, draw: [] })
    await draw([1, 1])
    // Two calls at the same time must tell the parent once, which makes two events with the
    // earlier exit of the empty board.
    await Promise.all([vm.exit(), vm.exit()])
    expect(told.exit).toHaveBeenCalledTimes(2)
    expect(told.exit.mock.lastCall?.[0]).toMatchObject({ draw: [{ shape: 'curve' }], image: 'blob:drawn' })
  })

  it('asks first where it should', async () => {
    const ask = question(false)
    const { vm, draw, told } = await open({ exitmodal: true })
    await draw([1, 1])
    // The answer is no, so neither leaving nor clearing may change the strokes or send an event.
    await vm.exit()
    expect(ask.mock.lastCall?.[0]?.title).toBe('确认退出画布？')
    await vm.clearBoard()
    expect([vm.curStep, told.exit.mock.calls, told.clear.mock.calls]).toEqual([0, [], []])
    question(true)
    await vm.clearBoard()
    expect([vm.curStep, vm.saveStorage()]).toEqual([-1, []])
    expect(told.clear).toHaveBeenCalledOnce()
  })

  it('keeps the strokes for the next board of the same name', async () => {
    const first = await open({ saveDraw: true, canvasId: 'sums' })
    await first.draw([1, 1], [5, 5])
    await first.draw([9, 9])
    first.vm.repeal()
    // Taken out of `shown` here, so that `afterEach` doesn't close it a second time.
    shown.pop()?.close()
    const again = await open({ canvasId: 'sums' })
    // Only the stroke that wasn't taken back is stored. Its end appears twice because lifting the
    // finger at 5,5 adds that point again.
    expect([again.vm.curStep, again.paper.drawn]).toEqual([0, ['1,1 1,1 5,5 5,5']])
    again.vm.repeal()
    expect(again.paper.drawn).toEqual([])
    expect((await open()).vm.curStep).toBe(-1)
  })

  it('gives up strokes that nobody can draw', async () => {
    // The point has text as `x` and no `y`, so the whole list is refused and its entry is removed
    // from the storage.
    storage.set('QOR-MARK', [{ shape: 'curve', lineColor: 'red', lineWidth: 5, points: [{ x: 'left' }] }])
    expect((await open()).vm.curStep).toBe(-1)
    expect(storage.get('QOR-MARK')).toBeUndefined()
  })
})

describe('the bar', () => {
  const names = (host: HTMLElement) =>
    [...host.querySelectorAll('.icon')].map((icon) => icon.getAttribute('aria-label'))

  it('has the buttons asked for', async () => {
    expect(names((await open()).host)).toHaveLength(7)
    expect(names((await open({ btns: 'Size,exit' })).host)).toEqual(['笔宽', '退出画布'])
    // The exit button stays even if no buttons are wanted.
    expect(names((await open({ btns: false })).host)).toEqual(['退出画布'])
  })

  it('follows the finger by thirds', async () => {
    const { draw, find } = await open()
    await draw([150, 10])
    expect(find('[role=toolbar]').style.left).toBe('50%')
    // The limits belong to the outer thirds: 100 still counts as left, and 200 already as right.
    expect([100, 101, 199, 200].map((x) => sideOf(x, WIDTH))).toEqual(['left', 'center', 'center', 'right'])
    expect(barStyle('right', 'top', '5px')).toMatchObject({ right: '5px', top: '5px' })
    const fixed = await open({ btnfix: 'right' })
    await fixed.draw([10, 10])
    expect(fixed.find('[role=toolbar]').style.right).toBe('5px')
  })
})

it('finds its place on the screen', () => {
  const window = { width: 390, height: 800 }
  // The inset 10.9 is cut to 10 and the text '5' is read as a number, so the width is 200 - 10 - 5
  // = 185.
  expect(boardStyle({ width: 200, top: 9 }, { left: 10.9, right: '5' })).toEqual({
    left: '10px',
    top: '9px',
    width: '185px',
    height: 'calc(100% - 0px)',
  })
  expect([
    isPart({}, {}, window),
    isPart({ width: 389 }, {}, window),
    isPart({}, { top: 1 }, window),
  ]).toEqual([false, true, true])
  const corners = [
    [9, 1],
    [1, 1],
    [1, 9],
    [9, 9],
    [5, 9],
  ]
  // The last point, 5,9, lies on the vertical middle line, and such points fall to quadrant 3.
  expect(corners.map(([x, y]) => quadrantOf(x, y, { width: 10, height: 10 }))).toEqual([1, 2, 3, 4, 3])
})
