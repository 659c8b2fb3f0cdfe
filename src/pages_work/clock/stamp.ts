import { media } from '@/runtime/media'

interface Size {
  width: number
  height: number
}

const BOX = { x: 10, y: 50, height: 94, padding: 20 }
const FIRST_BASELINE = 78
const LINE_HEIGHT = 28

/** Scales a photo to fit into the area. */
function fitted(photo: Size, area: Size): Size {
  const scale = Math.min(area.width / photo.width, area.height / photo.height)
  return { width: photo.width * scale, height: photo.height * scale }
}

/** Writes lines of text into a photo, scaled to the area. Returns the new file's address. */
export async function createImage(src: string, area: Size, lines: string[]): Promise<string> {
  const photo = Object.assign(new Image(), { src })
  await photo.decode()
  const { width: canvasWidth, height: canvasHeight } = fitted(photo, area)
  const canvas = Object.assign(document.createElement('canvas'), { width: canvasWidth, height: canvasHeight })
  const pen = canvas.getContext('2d')
  if (!pen) throw new Error('no canvas')
  pen.drawImage(photo, 0, 0, canvasWidth, canvasHeight)
  pen.font = '18px sans-serif'
  const widest = Math.max(...lines.map((line) => pen.measureText(line).width))
  pen.fillStyle = 'rgba(0,0,0,0.2)'
  pen.fillRect(BOX.x, BOX.y, widest + 2 * BOX.padding, BOX.height)
  pen.fillStyle = 'white'
  lines.forEach((line, index) =>
    pen.fillText(line, BOX.x + BOX.padding, FIRST_BASELINE + index * LINE_HEIGHT),
  )
  return media.exportCanvas(canvas)
}
