import { drawShape, takePen, type Pen, type Point, type Stroke } from './strokes'

/** The value of `curStep` if no stroke is shown. */
const NONE = -1

/**
 * The strokes of a board, on two canvases. Finished strokes are on the lower one, so that a moving finger only redraws
 * its own stroke.
 */
export class Drawing {
  /** All strokes. Those after `curStep` were undone, and can be restored. */
  strokes: Stroke[] = []
  curStep = NONE
  /** Whether anything was drawn since the board was last cleared. */
  hasInk = false
  private growing: Stroke | undefined

  constructor(
    readonly paper: CanvasRenderingContext2D,
    private readonly film: CanvasRenderingContext2D,
  ) {}

  get shown(): Stroke[] {
    return this.strokes.slice(0, this.curStep + 1)
  }

  get isGrowing(): boolean {
    return this.growing !== undefined
  }

  /** Sets the size in px. `dots` is the number of canvas pixels for each px. */
  fit(width: number, height: number, dots: number): void {
    for (const sheet of [this.paper, this.film]) {
      sheet.canvas.width = Math.round(width * dots)
      sheet.canvas.height = Math.round(height * dots)
      sheet.scale(dots, dots)
    }
    this.paint()
  }

  load(strokes: Stroke[]): void {
    this.strokes = strokes
    this.curStep = strokes.length - 1
    this.paint()
  }

  begin(pen: Pen, point: Point): void {
    this.growing = { ...pen, points: [point] }
    takePen(this.film, pen)
    drawShape(this.film, pen.shape, [point])
  }

  /** Adds the points that the finger has passed since the last call. */
  extend(passed: Point[]): void {
    if (!this.growing) return
    const { shape, points } = this.growing
    if (shape === 'curve') {
      drawShape(this.film, shape, [points[points.length - 1], ...passed])
      points.push(...passed)
      return
    }
    points.splice(1, 1, passed[passed.length - 1])
    wipe(this.film)
    drawShape(this.film, shape, points)
  }

  end(): void {
    if (!this.growing) return
    wipe(this.film)
    this.strokes = [...this.shown, this.growing]
    this.growing = undefined
    this.curStep++
    this.draw(this.strokes[this.curStep])
  }

  undo(): boolean {
    if (this.curStep === NONE) return false
    this.curStep--
    this.paint()
    return true
  }

  redo(): boolean {
    if (this.curStep >= this.strokes.length - 1) return false
    this.curStep++
    this.draw(this.strokes[this.curStep])
    return true
  }

  /** Draws the board as it was after this step. */
  paint(step = this.curStep): void {
    this.wipe()
    for (const stroke of this.strokes.slice(0, step + 1)) this.draw(stroke)
  }

  /** Clears the canvas, but keeps the list of strokes. */
  wipe(): void {
    wipe(this.paper)
    this.hasInk = false
  }

  clear(): void {
    this.strokes = []
    this.curStep = NONE
    this.wipe()
  }

  private draw(stroke: Stroke): void {
    takePen(this.paper, stroke)
    drawShape(this.paper, stroke.shape, stroke.points)
    this.hasInk = true
  }
}

function wipe(sheet: CanvasRenderingContext2D): void {
  sheet.clearRect(0, 0, sheet.canvas.width, sheet.canvas.height)
}
