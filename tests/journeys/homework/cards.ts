import type { Phone } from '../phone.ts'
import { card } from '../steps.ts'

/** Opens a task from the teacher's list by one of its counts. They stay at 0 until the contact book has arrived. */
export const openTask = (phone: Phone, title: string, count = '已提交') =>
  card(phone, title)
    .getByRole('button', { name: new RegExp(`^[1-9]\\d* ${count}`) })
    .click()
