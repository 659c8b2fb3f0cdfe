/**
 * All tests begin on the same school day at ten: the demo school and the app show other things in the evening, on
 * Sundays and in the holidays. `TEST_TIME='2027-08-01 23:40' npm test` begins at another time in China.
 */
const { TEST_TIME = '2026-10-14 10:00' } = process.env

/** How far the tests' clock is ahead of the machine's, in ms. */
export const AHEAD = Date.parse(`${TEST_TIME.replace(' ', 'T')}:00+08:00`) - Date.now()

/** Also runs in pages, so it uses nothing from outside. */
export function moveClock(ahead: number) {
  const Real = Date
  const now = () => Real.now() + ahead
  globalThis.Date = new Proxy(Real, {
    construct: (_target, args, made) => Reflect.construct(Real, args.length ? args : [now()], made) as Date,
    apply: () => new Real(now()).toString(),
    get: (_target, name) => (name === 'now' ? now : (Reflect.get(Real, name) as unknown)),
  })
}

moveClock(AHEAD)
