import { sleep } from '@/lib/time'
import type { Context } from './shapes'

export type RenderState = { canvasId?: string; act?: 'getImageData' | 'putImageData'; data?: string }

/** `flag` is the global event that ends a request. If it failed, `params.error` says why. */
export type Answer = { flag?: string; params?: { error?: string } }

const LOOK_UP_DELAY = 300

/** Stores snapshots of the whole canvas, for one in `renderable` mode. */
export class Unicanvas {
  private readonly imageDatas = new Map<string, ImageData>()
  private context?: Promise<Context | undefined>
  private isClosed = false

  constructor(private readonly uniEmit: (answer: Answer) => void) {}

  /** Handles a request, and waits for the canvas element if it isn't there yet. */
  async renderOpt({ canvasId, act, data: key }: RenderState): Promise<void> {
    const context = await (this.context ??= this.getCanvas(canvasId))
    if (!act || !key) return
    const error = context ? this[act](key, context) : 'ctx is empty'
    this.uniEmit({ flag: `${key}-${act}`, ...(error && { params: { error } }) })
  }

  close(): void {
    this.isClosed = true
  }

  private async getCanvas(id = '', delay = LOOK_UP_DELAY): Promise<Context | undefined> {
    while (!this.isClosed) {
      await sleep(delay)
      const element = id ? document.getElementById(id) : document.querySelector('.qor-canvas_canvas')
      if (element instanceof HTMLCanvasElement)
        return element.getContext('2d', { willReadFrequently: true }) ?? element.getContext('2d') ?? undefined
    }
    return undefined
  }

  private getImageData(key: string, context: Context): undefined {
    this.imageDatas.set(key, context.getImageData(0, 0, context.canvas.width, context.canvas.height))
  }

  private putImageData(key: string, context: Context): string | undefined {
    const image = this.imageDatas.get(key)
    if (!image) return 'data is empty'
    context.putImageData(image, 0, 0)
    return undefined
  }
}
