import type { AppShortcutsPlugin, Shortcut } from '@capawesome/capacitor-app-shortcuts'
import { files } from './files'
import { toBase64 } from './files/base64'
import { plugins } from './plugins'

/** An entry of the menu that opens on a long press on the app's icon. */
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

/** Stores the whole item in the shortcut's id, since a tap only reports the id. */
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
  // The shell answers in order: once this returns, it has reported the shortcut that opened the app.
  await plugin.get()
}

export const launcherShortcuts = {
  /** Replaces all shortcuts. An empty list removes them. */
  async set(items: ShortcutItem[]): Promise<void> {
    const plugin = plugins.appShortcuts()
    if (!plugin) throw { errMsg: 'setShortcuts:fail not possible on this device' }
    if (!items.length) return plugin.clear()
    await plugin.set({ shortcuts: await Promise.all(items.map(toShortcut)) })
  },

  /** The path of the shortcut that the app was opened with. Only the first call returns it. */
  async takeLaunched(): Promise<string | undefined> {
    const plugin = plugins.appShortcuts()
    if (plugin) await (listening ??= listen(plugin))
    const path = launched
    launched = undefined
    return path
  },
}
