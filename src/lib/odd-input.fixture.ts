import { createApp } from 'vue'

const loop: unknown[] = []
loop.push({ loop }, null)

/** Values that a helper may be passed by mistake, or from untrusted data. */
const ODD_VALUES = [
  null,
  undefined,
  NaN,
  -1,
  1e12,
  '',
  '%(',
  'a,b',
  '2024-13-45',
  Symbol('odd'),
  1n,
  Object.create(null),
  [null, 'a'],
  loop,
  new Date(NaN),
  createApp({ render: () => null }).mount(document.createElement('div')),
  () => 1,
]

/** Calls each helper with odd values as its first three arguments, and returns the names of those that throw. */
export function failuresOf(helpers: Record<string, unknown>): string[] {
  const failures = new Set<string>()
  for (const [name, helper] of Object.entries(helpers)) {
    if (typeof helper !== 'function') continue
    for (const first of ODD_VALUES) {
      for (const second of ODD_VALUES) {
        for (const third of [undefined, Symbol('odd')]) {
          try {
            Promise.resolve(Reflect.apply(helper, undefined, [first, second, third])).catch(() => {})
          } catch (error) {
            failures.add(`${name}: ${error}`)
          }
        }
      }
    }
  }
  return [...failures]
}
