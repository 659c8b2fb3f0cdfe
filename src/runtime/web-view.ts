import { device } from './device'

export const webView = {
  /** Shows a web page over the app: closing it leads back to where one was. A browser opens a tab for it. */
  async open(url: string): Promise<void> {
    if (!device.isNative || !/^https?:/i.test(url)) return device.openUrl(url)
    const { Browser } = await import('@capacitor/browser')
    await Browser.open({ url })
  },
}
