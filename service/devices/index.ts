import { readFile } from 'node:fs/promises'
import { transformWithOxc, type Plugin } from 'vite'

const SOURCE = 'service/devices/simulator.ts'

/** The simulator as a script, to be loaded before the page's own. */
export async function devicesScript(): Promise<string> {
  const { code } = await transformWithOxc(await readFile(SOURCE, 'utf8'), SOURCE)
  return `(() => {\n${code.replace(/^export \{\};?$/m, '')}\n})()`
}

/** With DEVICES=1, adds simulated Bluetooth devices to the development server's pages, but never to a build. */
export function simulatedDevices(): Plugin {
  return {
    name: 'torvane-simulated-devices',
    apply: (_, { command }) => command === 'serve' && process.env.DEVICES === '1',
    transformIndexHtml: async () => [
      { tag: 'script', children: await devicesScript(), injectTo: 'head-prepend' },
    ],
  }
}
