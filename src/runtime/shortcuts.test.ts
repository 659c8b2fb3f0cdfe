/*
 * Runs `launcherShortcuts` against a fake plugin that keeps the shortcuts in a variable. Its `get`
 * reports a tap before it returns, the order on which `takeLaunched` relies when it reads the path
 * afterwards.
 */
import type { AppShortcutsPlugin, ClickEvent, Shortcut } from '@capawesome/capacitor-app-shortcuts'
import { expect, test, vi } from 'vitest'
import { files } from './files'
import { plugins } from './plugins'
import { launcherShortcuts } from './shortcuts'

test('a shortcut tells its path once after a tap, and an empty list removes all', async () => {
  let shortcuts: Shortcut[] = []
  let tap: (event: ClickEvent) => void
  const plugin: AppShortcutsPlugin = {
    set: async (options) => void (shortcuts = options.shortcuts),
    clear: async () => void (shortcuts = []),
    async addListener(_, listener) {
      tap = listener
      return { remove: vi.fn() }
    },
    async get() {
      tap({ shortcutId: shortcuts[0].id })
      return { shortcuts }
    },
    removeAllListeners: vi.fn(),
  }
  vi.spyOn(plugins, 'appShortcuts').mockReturnValue(plugin)
  vi.spyOn(files, 'blobOf').mockResolvedValue(new Blob(['png']))
  // The path has its own `&` and `=`, so it only comes back whole if they are escaped inside the
  // shortcut's id.
  const path = '/pages_index/leave/leave?tab=1&id=2'
  await launcherShortcuts.set([
    { id: 'leave', title: '请假列表', shortLabel: '请假', icon: '_doc/a.png', path },
  ])
  expect(shortcuts).toMatchObject([{ title: '请假', description: '请假列表', androidIcon: btoa('png') }])
  // The calls run one after the other: the first clears the stored path, and the second doesn't
  // call `get` again.
  expect([await launcherShortcuts.takeLaunched(), await launcherShortcuts.takeLaunched()]).toEqual([
    path,
    undefined,
  ])
  await launcherShortcuts.set([])
  expect(shortcuts).toEqual([])
})
