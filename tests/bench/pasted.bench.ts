import { createServer } from 'vite'
import type { Figure } from './figure.ts'

const LENGTH = 200_000

/** How long the form that finds names and numbers in a pasted text is blocked by a very long text, pasted by mistake. */
export default async function pasted(): Promise<Figure[]> {
  const server = await createServer({ logLevel: 'silent', server: { middlewareMode: true, ws: false } })
  try {
    const { parse } = await server.ssrLoadModule('/src/lib/contact-text.ts')
    const figures = Object.entries({
      digits: '1'.repeat(LENGTH),
      'names and digits': '王1'.repeat(LENGTH / 2),
      'lines of numbers': Array.from({ length: LENGTH / 12 }, (_, at) => 13800000000 + at).join('\n'),
    })
    return figures.map(([kind, text]) => {
      const start = performance.now()
      parse(text, true)
      const value = performance.now() - start
      return { what: `A pasted text of 200,000 characters, ${kind}`, value, unit: 'ms', budget: 500 }
    })
  } finally {
    await server.close()
  }
}
