import { encodeQR } from 'qr'
import { WebSocket } from 'ws'
import type { Phone } from './phone.ts'

/** Connects a classroom screen to the school's socket. `heard` collects the commands it receives. */
export async function openTerminal({ page }: Phone) {
  const socket = new WebSocket(`${new URL(page.url()).origin.replace('http', 'ws')}/socket`)
  const heard: unknown[] = []
  const id = await new Promise<string>((resolve) => {
    socket.on('message', (raw) => {
      const { type, data, fromclient } = JSON.parse(String(raw))
      if (type === 'hello') resolve(fromclient)
      if (type === 'cmdMessage') heard.push(data)
    })
  })
  return { id, heard, close: () => socket.close() }
}

/** Opens the scanner, and selects a picture of a QR code with that text. */
export async function scan(phone: Phone, text: string, control = '扫一扫') {
  await phone.tap(control)
  const chooser = phone.page.waitForEvent('filechooser')
  await phone.tap('相册')
  const buffer = Buffer.from(encodeQR(text, 'gif', { scale: 8 }))
  await (await chooser).setFiles({ name: 'code.gif', mimeType: 'image/gif', buffer })
}
