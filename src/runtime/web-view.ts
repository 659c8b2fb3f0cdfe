import { device } from './device'

export const webView = {
  /** Opens a web page above the app; closing it returns to the app. In a browser, it opens in a new tab. */
  async open(url: string): Promise<void> {
    if (!device.isNative || !/^https?:/i.test(url)) return device.openUrl(url)
    const { Browser } = await import('@capacitor/browser')
    await Browser.open({ url })
  },
}
