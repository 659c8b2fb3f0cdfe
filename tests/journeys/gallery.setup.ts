import { build } from 'vite'

/** The gallery is no part of the built app: journeys through it walk a development build of their own. */
export const GALLERY = 'node_modules/.cache/gallery'

export default async function buildGallery() {
  await build({
    mode: 'development',
    logLevel: 'warn',
    build: { outDir: GALLERY, emptyOutDir: true, minify: false },
  })
}
