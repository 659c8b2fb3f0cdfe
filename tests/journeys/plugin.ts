import type { Phone } from './phone.ts'

/** Gives the phone a native plugin with one fixed answer a method. Call it before the app opens, once a plugin. */
export async function bringPlugin(phone: Phone, name: string, answers: Record<string, object>) {
  await phone.page.addInitScript(
    ([name, answers]) => {
      const earlier = Reflect.get(window, 'Capacitor')
      const methods = Object.keys(answers).map((method) => ({ name: method, rtype: 'promise' }))
      Object.assign(window, {
        Capacitor: {
          PluginHeaders: [...(earlier?.PluginHeaders ?? []), { name, methods }],
          nativePromise: async (plugin: string, method: string) =>
            plugin === name ? answers[method] : earlier.nativePromise(plugin, method),
        },
      })
    },
    [name, answers] as const,
  )
}

/** Lets `shareIntoApp` reach the app. Call it before the app opens, and after any `bringPlugin`. */
export async function acceptShares(phone: Phone) {
  await bringPlugin(phone, 'App', { getState: { isActive: true } })
  await phone.page.addInitScript(() => {
    const bridge = Reflect.get(window, 'Capacitor')
    bridge.PluginHeaders.at(-1).methods.push({ name: 'addListener', rtype: 'callback' })
    bridge.nativeCallback = (_plugin: string, _method: string, _options: object, listener: () => void) => {
      bridge.openUrl = listener
      // A shell keeps what came until somebody listens.
      if (bridge.shared) bridge.openUrl(bridge.shared)
    }
  })
}

/** Another app hands a file over, and this one comes to the front. */
export async function shareIntoApp({ page }: Phone, name: string, content: string) {
  await page.evaluate(
    ([name, content]) => {
      const bridge = Reflect.get(window, 'Capacitor')
      const place = `${URL.createObjectURL(new Blob([content]))}#/${name}`
      bridge.shared = { url: `file://${encodeURIComponent(place)}` }
      // The app's first look for a file is still to come.
      if (!bridge.openUrl) return
      bridge.openUrl(bridge.shared)
      for (const value of ['hidden', 'visible']) {
        Object.defineProperty(document, 'visibilityState', { value, configurable: true })
        document.dispatchEvent(new Event('visibilitychange'))
      }
    },
    [name, content],
  )
}
