import type { Plugin } from 'vite'

/** The path under which `index.html` loads the stand-ins for missing browser features. */
const STAND_INS = '/src/runtime/stand-ins/page.ts'

/** Builds for the oldest browsers that the app supports, and puts the stand-ins into a file that only those load. */
export function oldEngines(): Plugin {
  return {
    name: 'torvane-old-engines',
    apply: 'build',
    config: () => ({
      build: { target: ['chrome92', 'safari15', 'ios15'] },
      // The map package marks its worker as free of side effects, so tree shaking would remove the code after the
      // stand-ins.
      worker: { rolldownOptions: { treeshake: false } },
    }),
    buildStart() {
      this.emitFile({ type: 'chunk', id: STAND_INS, name: 'stand-ins' })
    },
    transformIndexHtml: {
      order: 'post',
      handler(html, { bundle = {} }) {
        const built = Object.values(bundle).find(
          (file) => file.type === 'chunk' && file.facadeModuleId?.endsWith(STAND_INS),
        )
        if (!built) throw new Error(`${STAND_INS} was not built`)
        return html.replace(STAND_INS, `./${built.fileName}`)
      },
    },
  }
}
