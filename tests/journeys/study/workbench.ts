import { comeBackAs } from '../member.ts'
import type { Phone } from '../phone.ts'

export async function openFromWorkbench(phone: Phone, account: string, entry: string) {
  await comeBackAs(phone, account, '/pages/index/index')
  await phone.page.getByRole('tab', { name: '工作台' }).click()
  await phone.tap(entry)
}

/** Collects the addresses of all further requests that contain `path`. */
export function requestsTo({ page }: Phone, path: string): string[] {
  const urls: string[] = []
  page.on('request', (request) => request.url().includes(path) && urls.push(request.url()))
  return urls
}
