// What every form has to guarantee: no typed text is lost, nothing is submitted twice, and an editor never empties its
// record.
import { expect, vi } from 'vitest'
import type { SchoolService } from '../../service/core/service.ts'
import { journey } from './journey.ts'
import { comeBackAs } from './member.ts'
import { loseReply, requestFails } from './network.ts'
import { PATIENCE, type Phone } from './phone.ts'
import { answerDialog } from './steps.ts'

type School = SchoolService['school']

/** The address of the form, or a function that returns it if it contains the id of a record. */
type Address = string | ((school: School) => string)

/** The text that `fill` types into the form, and by which the new record is found. */
export const TYPED = '周五下午三点前交到教务处'

export interface FormRow {
  name: string
  account: string
  /** Another account that may open the form. */
  other: string
  address: Address
  /** Types `TYPED` into one field, and fills in the required ones. */
  fill(phone: Phone): Promise<void>
  /** What the app asks before it goes back, if the form holds something that can't be restored. */
  asks?: string
  /** Submits the form. By default it taps "提交". */
  send?(phone: Phone): Promise<void>
  /** The operation that creates the record, and the list to which the demo school adds it. */
  files?: {
    path: string
    records(school: School): object[]
    /** What the school has made of the record by the time its sender looks for it. */
    dealt?: object
    /** Whether an answer without `data` means that nothing was stored. */
    needsData?: boolean
  }
}

/** A form that edits a stored record. */
export interface EditorRow {
  name: string
  account: string
  address: Address
  /** The operation that loads the record. Left out if the list passes the record on. */
  reads?: string
  /** The name of the button that saves it. */
  button: string
}

const holdsText = ({ page }: Phone, isThere = true) =>
  page.waitForFunction(
    ([text, wanted]) => {
      const fields = [
        ...document.querySelectorAll<HTMLInputElement>('input, textarea, [contenteditable=true]'),
      ]
      const isVisible = (field: HTMLElement) => field.checkVisibility()
      const isHeld = fields.some(
        (field) => isVisible(field) && (field.value ?? field.innerText).includes(text),
      )
      return fields.some(isVisible) && isHeld === wanted
    },
    [TYPED, isThere] as const,
  )

const addressOf = (address: Address, { school }: SchoolService) =>
  typeof address === 'string' ? address : address(school)

const typedIn = (records: object[]) => records.filter((record) => JSON.stringify(record).includes(TYPED))

export function formJourneys(rows: FormRow[]) {
  for (const { name, account, other, fill, asks, send, files, ...row } of rows) {
    journey(`${name}: what was typed is there again, for its writer alone`, async ({ phone, school }) => {
      const address = addressOf(row.address, school)
      await comeBackAs(phone, account, address)
      await fill(phone)
      await holdsText(phone)
      await phone.back()
      if (asks) await answerDialog(phone, asks)
      await phone.page.getByRole('tab', { name: '主页' }).waitFor()
      await phone.open(address)
      await holdsText(phone)
      await phone.page.reload()
      await holdsText(phone)
      await comeBackAs(phone, other, address)
      await holdsText(phone, false)
    })

    if (!files) continue
    journey(`${name}: a lost answer files one record`, async ({ phone, school }) => {
      await comeBackAs(phone, account, addressOf(row.address, school))
      await fill(phone)
      const filed = () => typedIn(files.records(school.school))
      await loseReply(phone, files.path, () => Object.assign(filed()[0], files.dealt))
      const lost = requestFails(phone, files.path)
      await (send ? send(phone) : phone.tap('提交'))
      await lost
      expect(filed()).toHaveLength(1)
      await phone.page.reload()
      await phone.sees('已经提交成功')
      await holdsText(phone, false)
      expect(filed()).toHaveLength(1)
    })

    if (!files.needsData) continue
    journey(`${name}: stays open if nothing was stored, and can be sent again`, async ({ phone, school }) => {
      const submit = () => (send ? send(phone) : phone.tap('提交'))
      await comeBackAs(phone, account, addressOf(row.address, school))
      await fill(phone)
      // The app's own check can't find the record either.
      phone.expectTrouble(/would be stored twice/)
      school.answer(`POST ${files.path}`, { body: { status: 200, msg: '没有保存' }, times: 1 })
      await submit()
      await phone.sees('没有保存')
      await submit()
      await vi.waitUntil(() => typedIn(files.records(school.school)).length === 1, PATIENCE)
    })
  }
}

export function editorJourneys(rows: EditorRow[]) {
  for (const { name, account, reads, button, ...row } of rows) {
    journey(`${name}: can't be saved before the record is there`, async ({ phone, school }) => {
      const { page } = phone
      const address = addressOf(row.address, school)
      if (!reads) {
        await comeBackAs(phone, account, address)
        await phone.sees('没有找到这条记录')
        await phone.tap('返回')
        return page.getByRole('tab', { name: '主页' }).waitFor()
      }
      phone.expectTrouble(new RegExp(reads))
      await page.route(`**/api${reads}*`, (route) => route.abort())
      await comeBackAs(phone, account, address)
      await phone.sees('重试')
      expect(await page.getByRole('button', { name: button }).filter({ visible: true }).count()).toBe(0)
      await page.unroute(`**/api${reads}*`)
      await phone.tap('重试')
      await page.getByRole('button', { name: button }).filter({ visible: true }).waitFor()
    })
  }
}
