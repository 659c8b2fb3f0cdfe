/** Combines background colour, picture and strokes into one canvas. All have the size of the board. */
export function compose(
  strokes: HTMLCanvasElement,
  color: string,
  picture?: CanvasImageSource,
): HTMLCanvasElement {
  if (!color && !picture) return strokes
  const { width, height } = strokes
  const sheet = Object.assign(document.createElement('canvas'), { width, height })
  const context = sheet.getContext('2d')
  if (!context) throw { errMsg: 'canvasToTempFilePath:fail no canvas' }
  if (picture) context.drawImage(picture, 0, 0, width, height)
  context.fillStyle = color || 'transparent'
  context.fillRect(0, 0, width, height)
  context.drawImage(strokes, 0, 0)
  return sheet
}
