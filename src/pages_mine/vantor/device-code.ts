/** Creates the QR code of a device, with a logo, and shows it in the picture viewer. */
import { defineComponent } from 'vue'
import { $native } from '@/lib/native'
import { loading, toast } from '@/lib/uniapi'
import { assetUrl } from '@/runtime/assets'
import { clock } from '@/runtime/clock'
import { feedback } from '@/runtime/feedback'
import { files } from '@/runtime/files'
import type { BlueDevice } from '@/store'
import type { BoxKind } from './boxes'

const qrcodeOptions = { size: 300, margin: 10, logoSize: 56, foregroundImageBorderRadius: 5 }

function drawModules(context: CanvasRenderingContext2D, modules: boolean[][]): void {
  const { size, margin } = qrcodeOptions
  // Round to whole pixels, or there would be thin lines between the squares.
  const edge = (index: number) => Math.round(margin + (index * (size - 2 * margin)) / modules.length)
  modules.forEach((row, y) =>
    row.forEach((isDark, x) => {
      if (isDark) context.fillRect(edge(x), edge(y), edge(x + 1) - edge(x), edge(y + 1) - edge(y))
    }),
  )
}

async function drawLogo(context: CanvasRenderingContext2D, src: string): Promise<void> {
  const { size, logoSize, foregroundImageBorderRadius: radius } = qrcodeOptions
  const logo = Object.assign(new Image(), { src: assetUrl(src) })
  await logo.decode()
  const [near, far] = [(size - logoSize) / 2, (size + logoSize) / 2]
  context.moveTo(size / 2, near)
  context.arcTo(far, near, far, far, radius)
  context.arcTo(far, far, near, far, radius)
  context.arcTo(near, far, near, near, radius)
  context.arcTo(near, near, far, near, radius)
  context.clip()
  context.drawImage(logo, near, near, logoSize, logoSize)
}

/** Draws a QR code, and returns the picture's address. */
async function drawCode(text: string, foregroundImageSrc: string): Promise<string> {
  const { encodeQR } = await import('qr')
  const { size } = qrcodeOptions
  const canvas = Object.assign(document.createElement('canvas'), { width: size, height: size })
  const context = canvas.getContext('2d')
  if (!context) throw new Error('No canvas to draw on')
  context.fillStyle = '#fff'
  context.fillRect(0, 0, size, size)
  context.fillStyle = '#000'
  drawModules(context, encodeQR(text, 'raw', { ecc: 'quartile', border: 1 }))
  // The code also works without its logo.
  await drawLogo(context, foregroundImageSrc).catch(() => undefined)
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve))
  if (!blob) throw new Error('The code could not be exported')
  return files.address(blob, 'device-code.png')
}

async function saveToAlbum(picture: string): Promise<void> {
  if ((await $native.judgePermission('storage')).code !== 1) return
  await files.saveToAlbum(picture)
  toast('已经保存到相册')
}

export default defineComponent({
  data: () => ({ createQCoding: false }),
  methods: {
    async clickQCode(record: BlueDevice, kind: BoxKind | '') {
      if (this.createQCoding) return toast('正在生成中...')
      const text = this.$app.setQCode({ ...record, type: record.type || kind })
      if (!text) return toast('不支持生成二维码')
      const logo = !record.mac && record.mac1 ? '/static/images/tarnel.png' : '/static/images/tarnel.jpg'
      this.createQCoding = true
      void loading('生成二维码中...')
      this.createQCode(await drawCode(`${text}&time=${clock.now()}`, logo).catch(() => undefined))
    },

    createQCode(picture?: string) {
      this.createQCoding = false
      feedback.hideLoading()
      if (!picture || this.$.isUnmounted) return
      const longPressActions = {
        itemList: ['保存图片'],
        success: () => void saveToAlbum(picture).catch(() => undefined),
      }
      feedback.previewImage({ urls: [picture], longPressActions }).catch(() => undefined)
    },
  },
})
