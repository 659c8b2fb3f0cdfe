/*
 * Goes back from a form and, while `.moving` marks the slide, tries to scroll the container
 * sideways.
 */
import { expect } from 'vitest'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { openForm } from '../pay/steps.ts'

journey('while a page slides away, the one below it stays in place', async ({ phone }) => {
  await comeBackAs(phone, 'teacher', '/pages_tool/pay/index')
  await openForm(phone)
  const offset = await phone.page.evaluate(async () => {
    const host = document.querySelector('.host')!
    const nextFrame = () => new Promise(requestAnimationFrame)
    // Waits out the slide that opened the form, so that the next loop catches the one going back.
    while (host.matches('.moving')) await nextFrame()
    history.back()
    while (!host.matches('.moving')) await nextFrame()
    await nextFrame()
    host.scrollLeft = 100
    return host.scrollLeft
  })
  expect(offset).toBe(0)
})
