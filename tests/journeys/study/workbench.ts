import type { Phone } from '../phone.ts'
import { signIn } from '../sign-in.ts'

/** A real sign-in, since only that brings the permissions and the dictionaries of grades and subjects. */
export async function openFromWorkbench(phone: Phone, account: string, entry: string) {
  await signIn(phone, account)
  await phone.page.getByRole('tab', { name: '工作台' }).click()
  await phone.tap(entry)
}

/** The addresses of the requests that contain the path, from now on. */
export function requestsTo({ page }: Phone, path: string): string[] {
  const urls: string[] = []
  page.on('request', (request) => request.url().includes(path) && urls.push(request.url()))
  return urls
}
