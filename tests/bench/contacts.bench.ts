/*
 * Times two pure computations in a page that holds only a plain file, with their modules imported
 * from the development server. The groups are timed for 1,500 and 3,000 people: linear work would
 * give a ratio near 2 and quadratic work near 4, so the budget of 3 lies between them. The
 * conversations get a single time in ms, without a budget.
 */
import { onPhone } from './app.ts'
import type { Figure } from './figure.ts'

type Groups = typeof import('../../src/app/contact-groups.ts')
type Conversations = typeof import('../../src/app/conversations.ts')

/** What the address book of a large school and a long list of conversations cost. */
export default function contacts(): Promise<Figure[]> {
  return onPhone(async (page, address) => {
    await page.goto(`${address}package.json`)
    const groups = await page.evaluateHandle<Groups>(`import('${address}src/app/contact-groups.ts')`)
    const lists = await page.evaluateHandle<Conversations>(`import('${address}src/app/conversations.ts')`)
    // A first run that isn't counted, as JavaScript runs slower at first.
    await page.evaluate(timeGroups, { groups, people: 3000 })
    const small = await page.evaluate(timeGroups, { groups, people: 1500 })
    const large = await page.evaluate(timeGroups, { groups, people: 3000 })
    const message = await page.evaluate(timeMessage, lists)
    return [
      { what: 'Groups of a school of 3,000 people', value: large, unit: 'ms' },
      { what: '… against a school of half the size', value: large / small, unit: '×', budget: 3 },
      { what: 'One more message among 300 conversations', value: message, unit: 'ms' },
    ]
  })
}

/** Runs in the page. In the data, every tenth person teaches, and each pupil has one guardian. */
async function timeGroups({ groups, people }: { groups: Groups; people: number }): Promise<number> {
  // Playwright sends only the text of this function to the page, so its constants must be declared
  // inside it.
  const ROUNDS = 21
  const CLASS_SIZE = 40
  const person = (kind: string, id: number, more: object) => {
    const code = kind + id
    const card = { id, memid: id, fromid: code, uniquecode: code, username: '林晓琳', mobile: '13800000000' }
    return { ...card, avatar: `/${id}.png`, school_id: 1, duty: 0, dutyheader: 0, role_id: '15', ...more }
  }
  // For 3,000 people this gives 1,350 pupils, as many guardians and 300 staff, 3,000 in all.
  const pupils = Math.floor(people * 0.45)
  // `Array.from` cuts the length to a whole number: 1,350 / 40 = 33.75 makes 33 classes. The
  // remainder in `inClass` then spreads all pupils over them, about 41 in each.
  const classes = Array.from({ length: pupils / CLASS_SIZE }, (_, id) => ({ id, fromid: `cls${id}` }))
  const inClass = (id: number, role: number) => [{ class_id: id % classes.length, fromid: 'cls', role }]
  const some = <T>(length: number, make: (id: number) => T) => Array.from({ length }, (_, id) => make(id))
  const book = {
    classes,
    departes: some(12, (id) => ({ id, fromid: `dep${id}` })),
    mems: some(people / 10, (id) => person('usr', id, { depart_id: `${id % 12}`, classes: inClass(id, 7) })),
    stumem: some(pupils, (id) => person('stu', id, { firstparent: id, classes: inClass(id, 9) })),
    parmem: some(pupils, (id) => person('par', id, {})),
  }
  const times: number[] = []
  for (let round = 0; round < ROUNDS; round += 1) {
    const start = performance.now()
    // `usr1` is one of the generated staff, so the groups are made for a person who is in the
    // book.
    await groups.groupsOf(book, { uniquecode: 'usr1', school_id: 1 })
    times.push(performance.now() - start)
  }
  return times.sort((a, b) => a - b)[Math.floor(ROUNDS / 2)]!
}

/** Runs in the page. Returns the time that one more message takes in the list of conversations. */
function timeMessage({ arrange, exchange, withMessage }: Conversations): number {
  const MESSAGES = 200
  const entry = (id: number) => ({ id: `usr${id}`, cid: id, content: '请把作业带来', timestamp: id })
  // Arranged once before the clock starts, so that only the cost of further messages is measured.
  let list = arrange(
    Array.from({ length: 300 }, (_, id) => entry(id)),
    'sch1',
    '',
  )
  const start = performance.now()
  for (let cid = 1000; cid < 1000 + MESSAGES; cid += 1) {
    // The index is a position in the list as last arranged, not a fixed person. It runs from 1000
    // % 300 = 100 up to 299 and never wraps.
    const filed = withMessage(list[cid % 300]!, { cid, content: '好的', timestamp: cid }, false)
    list = arrange(exchange(list, filed), 'sch1', 'usr3,usr7')
  }
  return (performance.now() - start) / MESSAGES
}
