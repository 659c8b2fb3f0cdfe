import type { Phone } from './phone.ts'

/** The result of a plugin's method, or a function that returns it for the given options. */
type Answer = object | ((options: never) => unknown)

/** Adds a simulated native plugin. Call it before the app opens, once for each plugin. */
export async function bringPlugin(phone: Phone, name: string, answers: Record<string, Answer>) {
  const answer = (method: string, options: never) => {
    const known = answers[method]
    return typeof known === 'function' ? known(options) : known
  }
  await phone.page.exposeFunction(`answer${name}`, answer)
  await phone.page.addInitScript(
    ([name, methods]) => {
      const earlier = Reflect.get(window, 'Capacitor')
      const answer = Reflect.get(window, `answer${name}`)
      const listeners = earlier?.listeners ?? new Map<string, (data: object) => void>()
      const kept = earlier?.kept ?? new Map<string, object>()
      const header = {
        name,
        methods: [
          ...methods.map((method) => ({ name: method, rtype: 'promise' })),
          { name: 'addListener', rtype: 'callback' },
        ],
      }
      Object.assign(window, {
        Capacitor: {
          ...earlier,
          PluginHeaders: [...(earlier?.PluginHeaders ?? []), header],
          async nativePromise(plugin: string, method: string, options?: object) {
            if (plugin !== name) return earlier.nativePromise(plugin, method, options)
            return answer(method, options).catch((refusal: Error) => {
              throw refusal instanceof Error ? refusal : Object.assign(new Error(), refusal)
            })
          },
          nativeCallback(
            plugin: string,
            _method: string,
            { eventName }: { eventName: string },
            listener: (data: object) => void,
          ) {
            const event = `${plugin}.${eventName}`
            listeners.set(event, listener)
            if (kept.has(event)) listener(kept.get(event))
            kept.delete(event)
          },
          listeners,
          kept,
        },
      })
    },
    [name, Object.keys(answers)] as const,
  )
}

/**
 * Sends an event of a plugin, such as "App.appUrlOpen". Returns false if nobody listens yet: it is then kept until
 * somebody does.
 */
export async function reportEvent({ page }: Phone, event: string, data: object): Promise<boolean> {
  return page.evaluate(
    ([event, data]) => {
      const { listeners, kept } = Reflect.get(window, 'Capacitor')
      const listener = listeners.get(event)
      if (listener) listener(data)
      else kept.set(event, data)
      return Boolean(listener)
    },
    [event, data] as const,
  )
}

interface Secret {
  prefixedKey: string
  data: string
}

const AGENTS = {
  android:
    'Mozilla/5.0 (Linux; Android 14; 23013RK75C; wv) AppleWebKit/537.36 Version/4.0 Chrome/126.0 Mobile',
  ios: 'Mozilla/5.0 (iPhone; CPU iPhone OS 18_6 like Mac OS X) AppleWebKit/605.1.15 Mobile/15E148',
}

/** Runs in the page. A web view never reports that the camera or microphone is allowed. */
function hideCaptureState() {
  if (!navigator.permissions) return
  const query = navigator.permissions.query
  navigator.permissions.query = async function (wanted) {
    const status = await query.call(this, wanted)
    if (['camera', 'microphone'].includes(wanted.name))
      Object.defineProperty(status, 'state', { value: 'prompt' })
    return status
  }
}

/**
 * Runs in the page. After asking for the camera, the web view of an iPhone ignores clicks on file fields that come from
 * code.
 */
function ignoreLateClicks() {
  if (!navigator.mediaDevices) return
  let hasAsked = false
  const ask = navigator.mediaDevices.getUserMedia
  navigator.mediaDevices.getUserMedia = function (constraints) {
    hasAsked = true
    return ask.call(this, constraints)
  }
  const click = HTMLInputElement.prototype.click
  HTMLInputElement.prototype.click = function () {
    if (this.type !== 'file' || !hasAsked) click.call(this)
  }
}

/**
 * Makes the app believe that it runs in the native shell of that platform. Plugins that aren't simulated work as in a
 * browser. Call it before the app opens. Returns the contents of the phone's secure storage, which on iOS survive
 * uninstalling the app.
 */
export async function becomeShell(phone: Phone, platform: 'android' | 'ios'): Promise<Map<string, string>> {
  const secrets = new Map<string, string>()
  await phone.page.addInitScript(hideCaptureState)
  if (platform === 'ios') await phone.page.addInitScript(ignoreLateClicks)
  await phone.page.addInitScript(
    ([name, userAgent]) => {
      const earlier = Reflect.get(window, 'Capacitor')
      const bridge = { ...earlier, isNativePlatform: () => true, getPlatform: () => name }
      Object.assign(window, { CapacitorCustomPlatform: { name }, Capacitor: bridge })
      Object.defineProperty(navigator, 'userAgent', { value: userAgent })
    },
    [platform, AGENTS[platform]] as const,
  )
  await bringPlugin(phone, 'SecureStorage', {
    internalGetItem: ({ prefixedKey }: Secret) => ({ data: secrets.get(prefixedKey) ?? null }),
    internalSetItem: ({ prefixedKey, data }: Secret) => void secrets.set(prefixedKey, data),
    internalRemoveItem: ({ prefixedKey }: Secret) => ({ success: secrets.delete(prefixedKey) }),
  })
  return secrets
}

/**
 * Simulates the notification permission of an iPhone. It only asks once, for the kinds that the first plugin requests,
 * and then always answers "granted". Returns the kinds that are really allowed.
 */
export async function bringNotifications(phone: Phone): Promise<Set<string>> {
  const allowed = new Set<string>()
  const ask =
    (...kinds: string[]) =>
    () => {
      for (const kind of kinds) allowed.add(kind)
      return { display: 'granted' }
    }
  const checkPermissions = () => ({ display: allowed.size ? 'granted' : 'prompt' })
  await bringPlugin(phone, 'Badge', { checkPermissions, set: ask('badge') })
  await bringPlugin(phone, 'LocalNotifications', {
    checkPermissions,
    requestPermissions: ask('badge', 'alert', 'sound'),
  })
  return allowed
}

/** Prepares the app for `shareIntoApp`. Call it before the app opens. */
export async function acceptShares(phone: Phone) {
  await bringPlugin(phone, 'App', { getState: { isActive: true } })
}

/** Shares a file from another app, which brings this one to the front. */
export async function shareIntoApp(phone: Phone, name: string, content: string) {
  const place = await phone.page.evaluate(
    ([name, content]) => `${URL.createObjectURL(new Blob([content]))}#/${name}`,
    [name, content],
  )
  // If the app isn't listening yet, it will look for the file when it starts.
  if (await reportEvent(phone, 'App.appUrlOpen', { url: `file://${encodeURIComponent(place)}` }))
    await comeBack(phone)
}

/** Simulates the return from another app or from the phone's settings. */
export async function comeBack(phone: Phone) {
  await leaveApp(phone)
  await returnToApp(phone)
}

export const leaveApp = (phone: Phone) => becomeVisible(phone, 'hidden')
export const returnToApp = (phone: Phone) => becomeVisible(phone, 'visible')

async function becomeVisible({ page }: Phone, visibility: 'hidden' | 'visible') {
  await page.evaluate((value) => {
    Object.defineProperty(document, 'visibilityState', { value, configurable: true })
    document.dispatchEvent(new Event('visibilitychange'))
  }, visibility)
}
