import type { Plugin } from 'vite'

/** As `index.html` names it. */
const STAND_INS = '/src/runtime/stand-ins/page.ts'

/** Builds for the oldest engines that the app runs on, and their stand-ins as a file that only they ask for. */
export function oldEngines(): Plugin {
  return {
    name: 'torvane-old-engines',
    apply: 'build',
    config: () => ({
      build: { target: ['chrome92', 'safari15', 'ios15'] },
      // The map's package calls its worker free of side effects, which would drop it from behind the stand-ins.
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
