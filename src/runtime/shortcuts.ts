import type { AppShortcutsPlugin, Shortcut } from '@capawesome/capacitor-app-shortcuts'
import { files } from './files'
import { toBase64 } from './files/base64'
import { plugins } from './plugins'

/** An entry of the menu that the app's icon shows on a long press. */
export interface ShortcutItem {
  id: string
  title: string
  shortLabel?: string
  /** The path of a picture. */
  icon?: string
  path: string
  method?: string
}

let launched: string | undefined
let listening: Promise<unknown> | undefined

/** A tapped shortcut tells its id alone, so the id carries the rest. */
async function toShortcut({
  id,
  title,
  shortLabel,
  icon,
  path,
  method = '',
}: ShortcutItem): Promise<Shortcut> {
  return {
    id: String(new URLSearchParams({ id, path, method })),
    title: shortLabel || title,
    description: title,
    ...(icon && { androidIcon: await toBase64(await files.blobOf(icon)) }),
  }
}

async function listen(plugin: AppShortcutsPlugin): Promise<void> {
  await plugin.addListener('click', ({ shortcutId }) => {
    launched = new URLSearchParams(shortcutId).get('path') ?? undefined
  })
  // The shell answers in order, so by now it has reported the tap that started the app.
  await plugin.get()
}

export const launcherShortcuts = {
  /** Takes the place of those before; an empty list removes them. */
  async set(items: ShortcutItem[]): Promise<void> {
    const plugin = plugins.appShortcuts()
    if (!plugin) throw { errMsg: 'setShortcuts:fail not possible on this device' }
    if (!items.length) return plugin.clear()
    await plugin.set({ shortcuts: await Promise.all(items.map(toShortcut)) })
  },

  /** The path of the shortcut that opened the app; only the first call returns it. */
  async takeLaunched(): Promise<string | undefined> {
    const plugin = plugins.appShortcuts()
    if (plugin) await (listening ??= listen(plugin))
    const path = launched
    launched = undefined
    return path
  },
}
