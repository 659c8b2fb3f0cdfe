/** Calls a number: `callNumber(member.mobile)`. Without a number, or when the phone refuses, nothing is shown. */
import { dial } from '@/lib/uniapi'

export function callNumber(number?: string): void {
  if (number) dial(number).catch((error: unknown) => console.warn('The call was not placed', error))
}
