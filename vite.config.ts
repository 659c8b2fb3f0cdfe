import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import components from 'unplugin-vue-components/vite'
import { defineConfig } from 'vitest/config'
import { loadOrder } from './scripts/load-order.ts'
import { licenceNotices } from './scripts/notices.ts'
import { oldEngines } from './scripts/old-engines.ts'
import { simulatedDevices } from './service/devices/index.ts'
import { schoolService } from './service/index.ts'
import { noSettings } from './tests/settings.ts'

/** The demo school follows the machine's zone, and tests name its hours. */
const SCHOOL_ZONE = { TZ: 'Asia/Shanghai' }

export default defineConfig({
  // Relative addresses: the same build serves from any static host and from inside the native shell.
  base: './',
  resolve: { alias: { '@': fileURLToPath(new URL('./src', import.meta.url)) } },
  plugins: [
    vue(),
    // A qor- tag in a template is its import; a screen lists no components.
    components({
      dirs: ['src/kit'],
      globs: ['src/kit/**/qor-*.vue'],
      resolvers: [
        {
          type: 'directive',
          resolve: (name) =>
            name === 'Longpress' ? { name: 'longpress', from: '@/kit/longpress' } : undefined,
        },
      ],
      // Several test processes writing it at once would leave it empty for moments in which the types are checked.
      dts: process.env.VITEST ? false : 'src/kit/components.d.ts',
    }),
    schoolService(),
    simulatedDevices(),
    licenceNotices(),
    oldEngines(),
    loadOrder(),
  ],
  // What only the kit imports is hidden behind the tags of templates: found late, it would reload the app under
  // one's hands when a screen first shows it.
  optimizeDeps: { entries: ['index.html', 'src/kit/**/qor-*.vue', 'src/kit/**/*-worker.ts'] },
  // A native project holds a copy of the app: making one must not reload the page that somebody is working on.
  server: { watch: { ignored: ['**/shells/**'] } },
  // Browsers that lack module preloading load all the same, and the others needn't carry a substitute.
  build: {
    // The largest, 3 MB, reads an iPhone's photos and loads for nothing else.
    chunkSizeWarningLimit: 3200,
    modulePreload: { polyfill: false },
    // The helpers only define functions: a screen that uses one of them needn't load them all.
    rolldownOptions: {
      treeshake: {
        moduleSideEffects: [{ test: /\/src\/lib\/(?!index\.ts|globals\.ts)/, sideEffects: false }],
      },
    },
  },
  test: {
    projects: [
      {
        extends: true,
        test: {
          name: 'app',
          environment: 'happy-dom',
          include: ['src/**/*.test.ts'],
          env: { ...noSettings(), ...SCHOOL_ZONE },
          setupFiles: ['tests/clock.ts', 'tests/patience.ts', 'tests/requests.ts', 'tests/toasts.ts'],
          restoreMocks: true,
        },
      },
      // The service and the scripts need neither a DOM nor the plugins above.
      {
        test: {
          name: 'service',
          include: ['service/**/*.test.ts'],
          env: SCHOOL_ZONE,
          setupFiles: ['tests/clock.ts', 'tests/patience.ts'],
          restoreMocks: true,
        },
      },
      { test: { name: 'scripts', include: ['scripts/**/*.test.ts'] } },
    ],
  },
})
