// Steps with cards, tabs, dialogs and editors that all journeys use.
import { tapOn, type Phone } from './phone.ts'

export const card = ({ page }: Phone, hasText: string) =>
  page.locator('.qor-card', { hasText }).filter({ visible: true })

export const tapInCard = (phone: Phone, text: string, name: string) =>
  tapOn(card(phone, text).getByRole('button', { name }))

export async function chooseInMenu(phone: Phone, text: string, entry: string) {
  await tapOn(card(phone, text).getByRole('button', { name: '更多' }).first())
  await phone.tap(entry)
}

export const isOnTab = ({ page }: Phone, name: string) =>
  page.getByRole('tab', { name, selected: true }).waitFor()

/** Taps a button in the dialog or picker on top, and waits until it has closed. */
export async function answerDialog({ page }: Phone, question: string, button = '确定') {
  const dialog = page
    .locator('[role=dialog], [role=alertdialog], dialog')
    .filter({ hasText: question, visible: true })
    .last()
  await dialog.getByRole('button', { name: button }).click()
  await dialog.waitFor({ state: 'hidden' })
}

/** An editor on the page, once it has loaded. Those of one page load in any order. */
export const editor = ({ page }: Phone, index = 0) =>
  page
    .locator('[role=textbox]')
    .filter({ visible: true })
    .nth(index)
    .and(page.locator('[contenteditable=true]'))

export const write = (phone: Phone, text: string, index = 0) => editor(phone, index).fill(text)

/** Waits until the chosen files are uploaded. Before that, their form can't be sent. */
export const filesAreUploaded = ({ page }: Phone) =>
  page.locator('.picker .cover').first().waitFor({ state: 'detached' })

/** A picture for `pickFile`. Pictures of the same colour have the same content. */
export function picture(name: string, color = 'tan') {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="80" height="50"><rect width="80" height="50" fill="${color}"/></svg>`
  return { name, mimeType: 'image/svg+xml', buffer: Buffer.from(svg) }
}
