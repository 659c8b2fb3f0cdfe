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

/** Starts the app as a shell does for a file from another app. `asset` lies in `public/`. */
export async function shareIntoApp(phone: Phone, asset: string) {
  await bringPlugin(phone, 'App', { getState: { isActive: true } })
  await phone.page.addInitScript((url) => {
    const bridge = Reflect.get(window, 'Capacitor')
    bridge.PluginHeaders.at(-1).methods.push({ name: 'addListener', rtype: 'callback' })
    bridge.nativeCallback = (
      _: string,
      __: string,
      options: { eventName: string },
      tell: (event: object) => void,
    ) => {
      if (options.eventName === 'appUrlOpen') tell({ url })
    }
  }, `file://_www/${asset}`)
}
