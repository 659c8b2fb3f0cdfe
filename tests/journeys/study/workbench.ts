import { comeBackAs } from '../member.ts'
import type { Phone } from '../phone.ts'

export async function openFromWorkbench(phone: Phone, account: string, entry: string) {
  await comeBackAs(phone, account, '/pages/index/index')
  await phone.page.getByRole('tab', { name: '工作台' }).click()
  await phone.tap(entry)
}

/** The addresses of the requests that contain the path, from now on. */
export function requestsTo({ page }: Phone, path: string): string[] {
  const urls: string[] = []
  page.on('request', (request) => request.url().includes(path) && urls.push(request.url()))
  return urls
}
