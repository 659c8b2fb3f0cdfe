/*
 * Checks that rows keep their exact place on the screen while the list around them changes. Both
 * tests scroll a chosen row to a fixed height, change something above or below it, and expect the
 * same height again.
 */
import { expect, vi } from 'vitest'
import { postChat } from '../../../service/chat/messages.ts'
import { named, staffOf } from '../../../service/core/index.ts'
import { CONTACTS } from '../chat/steps.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import type { Phone } from '../phone.ts'

const row = ({ page }: Phone, name: string) => page.locator('.qor-cell', { hasText: name })

/** The row's distance from the top of the screen. Far below, rows aren't in the document yet. */
const placeOf = async (phone: Phone, name: string) =>
  (await row(phone, name).count()) ? (await row(phone, name).boundingBox())?.y : undefined

async function scrollTo(phone: Phone, name: string, place: number) {
  await phone.page.mouse.move(200, 400)
  await vi.waitUntil(async () => {
    // A row that isn't in the document counts as 1000 px down, so the list scrolls on towards it:
    // for a place of 130, by 870 px a round. Only a round that measures a distance of zero ends
    // the loop.
    const distance = ((await placeOf(phone, name)) ?? 1000) - place
    await phone.page.mouse.wheel(0, distance)
    return !distance
  })
}

const isStill = (phone: Phone, name: string, place: number) =>
  vi.waitFor(async () => expect(await placeOf(phone, name)).toBe(place))

journey('a class that is opened stays under the finger while the one above closes', async ({ phone }) => {
  await comeBackAs(phone, 'teacher', CONTACTS)
  await phone.tap('七年级1班(19)')
  await scrollTo(phone, '七年级2班', 650)
  await phone.tap('七年级2班(18)')
  await row(phone, '七年级1班').waitFor()
  await isStill(phone, '七年级2班', 650)
})

journey(
  'conversations stay in place while new messages move others to the top',
  async ({ phone, school }) => {
    const teacher = named(school.school, 'teacher')
    const colleagues = staffOf(school.school, teacher.school_id).filter((member) => member !== teacher)
    const say = (index: number, content: string) =>
      postChat(school.school, school.live, colleagues[index], {
        mine: { id: colleagues[index].uniquecode, uuid: content, content, msg: 1 },
        to: { id: teacher.uniquecode },
      })
    // Each message is 60 older than the one before, so the conversations stand in the order of
    // their numbers. This needs at least 25 colleagues.
    for (let index = 0; index < 25; index++) say(index, `第${index}条`).timestamp -= index * 60
    await comeBackAs(phone, 'teacher', '/pages_index/message/message')
    await phone.sees('第0条')
    await scrollTo(phone, '第12条', 130)
    // One from below, then the first one on the screen.
    for (const index of [24, 10]) {
      // Conversation 24 comes from below and adds a row above number 12. Number 10 was above it
      // already, but a list that held on to its first visible row would follow it to the top.
      say(index, `又${index}条`)
      await row(phone, `第${index}条`).waitFor({ state: 'detached' })
      await isStill(phone, '第12条', 130)
    }
  },
)
