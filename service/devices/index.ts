import { readFile } from 'node:fs/promises'
import { transformWithOxc, type Plugin } from 'vite'

const SOURCE = 'service/devices/simulator.ts'

/** The simulator as a classic script, to be run before the page's own. */
export async function devicesScript(): Promise<string> {
  const { code } = await transformWithOxc(await readFile(SOURCE, 'utf8'), SOURCE)
  return `(() => {\n${code.replace(/^export \{\};?$/m, '')}\n})()`
}

/** With DEVICES=1 the development server gives the page simulated Bluetooth devices. A build never has them. */
export function simulatedDevices(): Plugin {
  return {
    name: 'torvane-simulated-devices',
    apply: (_, { command }) => command === 'serve' && process.env.DEVICES === '1',
    transformIndexHtml: async () => [
      { tag: 'script', children: await devicesScript(), injectTo: 'head-prepend' },
    ],
  }
}
