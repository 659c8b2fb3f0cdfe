import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'

/** Features that iOS 15 or Chromium 92 lack, and that neither the build nor `src/runtime/stand-ins` replaces. */
const TOO_NEW = {
  ':has': /:has\(/,
  'color-mix': /color-mix\(/,
  'container queries and layers': /@(container|layer)\b/,
  // The build rewrites these as `not (…)`, which the old browsers don't know either.
  'a width compared by a sign': /@media[^{]*[<>]/,
  'the small and dynamic viewport': /\d[dsl]v[hw]\b/,
  'a transform as a property of its own':
    /^\s+(translate|scale|rotate): .*;$|:style=".*\b(translate|rotate):/m,
  'a look-behind': /\(\?<[=!]/,
  'a built-in without a stand-in':
    /\b((Object|Map)\.groupBy|Array\.fromAsync|Promise\.(withResolvers|try)|AbortSignal\.any|URL\.(canParse|parse))\(/,
}

const sources = readdirSync('src', { recursive: true, encoding: 'utf8' })
  .filter((path) => /(?<!\.test)\.(vue|css|ts)$/.test(path))
  .map((path) => ({ path, text: readFileSync(`src/${path}`, 'utf8') }))

test.each(Object.entries(TOO_NEW))('the app does without %s', (_, pattern) => {
  expect(sources.filter(({ text }) => pattern.test(text)).map(({ path }) => path)).toEqual([])
})
