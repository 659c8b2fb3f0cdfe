import { callNumber } from '@/common/call'
import { mobile } from '@/lib/str'
import { toast } from '@/lib/uniapi'
import { state } from '@/store'
import { typeName, type RepairMember } from './record'

/** Calls the number in a text such as "许文博13800000002". */
export function bindPerson(text = ''): void {
  const number = mobile(text)
  if (!text) return toast('没有电话')
  if (!number) return toast('未解析出电话')
  if (number === state.vuex_user.userInfo?.mobile) return toast('不能给自己打电话')
  callNumber(number)
}

/** Sets the number in such a text apart from the name. */
export function personText(text: string): string {
  const number = mobile(text)
  return number ? text.replace(number, ` ${number}`).trim() : text
}

/** An entry of the list of emergency numbers. */
export function contactOf({ id, meminfo = '', type }: RepairMember) {
  const number = mobile(meminfo)
  const types = String(type ?? '')
    .split(',')
    .map(typeName)
  return { id, name: meminfo.replace(number, ''), number, types: types.filter(Boolean).join() }
}
