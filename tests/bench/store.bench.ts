import { onPhone } from './app.ts'
import type { Figure } from './figure.ts'

type Store = typeof import('../../src/store/index.ts')

/** What writing to the store costs in a browser, with a long list of contacts in its storage. */
export default function storeWrites(): Promise<Figure[]> {
  return onPhone(async (page, address) => {
    // Opens a file without scripts, so that only the store runs in the page.
    await page.goto(`${address}package.json`)
    const store = await page.evaluateHandle<Store>(`import('${address}src/store/index.ts')`)
    const times = await page.evaluate(measure, store)
    return [
      { what: 'Store write that is not kept', value: times.passing, unit: 'µs' },
      { what: 'Store write that is kept', value: times.kept, unit: 'µs' },
      {
        what: '… against writing that key’s text alone',
        value: times.kept / times.bare,
        unit: '×',
        budget: 1.5,
      },
    ]
  })
}

/** Runs in the page. Returns the median time of each kind of write, in µs. */
function measure({ $uStore, state }: Store) {
  const ROUNDS = 25
  const WRITES = 200
  const contact = (id: number) => ({ id, fromid: `usr${id}`, username: '林晓琳', mobile: '13800000000' })
  $uStore(
    'vuex_list',
    Array.from({ length: 3000 }, (_, id) => contact(id)),
  )
  $uStore('vuex_setting', { note: 'x'.repeat(2000) })

  const plain: object = JSON.parse(JSON.stringify(state.vuex_setting))

  const writes: Record<'passing' | 'kept' | 'bare', (index: number) => void> = {
    passing: (index) => $uStore('vuex_device.netStatus', index),
    kept: (index) => $uStore('vuex_setting.vibrate', index),
    bare: (index) => localStorage.setItem('bare', JSON.stringify({ ...plain, vibrate: index })),
  }
  const timeOf = (write: (index: number) => void) => {
    const start = performance.now()
    for (let index = 0; index < WRITES; index += 1) write(index)
    return ((performance.now() - start) * 1000) / WRITES
  }
  // The three take turns, so that a busy machine slows all equally.
  const rounds = Array.from({ length: ROUNDS }, () => ({
    passing: timeOf(writes.passing),
    kept: timeOf(writes.kept),
    bare: timeOf(writes.bare),
  }))
  const middle = (name: 'passing' | 'kept' | 'bare') =>
    rounds.map((round) => round[name]).sort((a, b) => a - b)[Math.floor(ROUNDS / 2)]!
  return { passing: middle('passing'), kept: middle('kept'), bare: middle('bare') }
}
