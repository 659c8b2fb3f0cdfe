import { leaveClasses } from '../classes/roster.ts'
import { Done, GRADES, list, refuse, SUBJECTS, text, whole } from '../core/index.ts'
import type { Call, Fields, Member, School } from '../core/index.ts'

/** A mobile number, optionally with its owner's initials in front. */
const MOBILE = /^[a-z]*1\d{10}$/i
const PICTURE = /^\/uploads\/[\w/-]+\.(jpe?g|png|gif|bmp|webp)$/i

type Field = 'avatar' | 'background' | 'nick' | 'grade_ids' | 'subject_ids'

/** All names that can be used to sign in. If several people share a number, initials distinguish them. */
export function signInNames({ nick, uniquecode, mobile, initials }: Member): string[] {
  return [nick, uniquecode, mobile, mobile && initials + mobile]
}

const PARENTS_EDITION = 'Dorrimel'

/** Whether an account belongs to the parents' edition. A number can have one account there, and one in the others. */
export const isParent = ({ uniquecode }: Member) => uniquecode.startsWith('par')
export const isForParents = ({ softname }: Fields) => softname === PARENTS_EDITION

function namesSomeOf(ids: string, entries: { value: number }[]): boolean {
  const chosen = list(ids)
  return chosen.length > 0 && chosen.every((id) => entries.some(({ value }) => String(value) === id))
}

export function checkGrades(ids: string) {
  if (!namesSomeOf(ids, GRADES)) refuse('请选择有效的年级')
}

export function checkSubjects(ids: string) {
  if (!namesSomeOf(ids, SUBJECTS)) refuse('请选择有效的学科')
}

/** The fields that members can change themselves, each with its check. */
const checks: Record<Field, (value: string, others: Member[]) => void> = {
  avatar(value) {
    if (!PICTURE.test(value)) refuse('请上传图片作为头像')
  },

  background(value) {
    if (!PICTURE.test(value)) refuse('请上传图片作为照片')
  },

  // The account name has to be unique, and must not look like a mobile number, which may belong to a future member.
  nick(value, others) {
    if (value.length < 2 || value.length > 30) refuse('昵称长度为2到30个字符')
    if (others.some((other) => signInNames(other).includes(value))) refuse('昵称已被使用')
    if (MOBILE.test(value)) refuse('昵称不能是手机号')
  },

  grade_ids: checkGrades,
  subject_ids: checkSubjects,
}

const isField = (name: string): name is Field => Object.hasOwn(checks, name)

export function checkOwner(member: Member, params: Fields) {
  if (whole(params.mem_id) !== member.mem_id) refuse('只能修改自己的信息')
}

export function changeProfile(school: School, member: Member, params: Fields): Done {
  checkOwner(member, params)
  const changes = Object.keys(params)
    .filter(isField)
    .map((field) => [field, text(params[field]).trim()] as const)
  if (!changes.length) refuse('没有要修改的信息')
  const others = school.members.filter((other) => other !== member)
  for (const [field, value] of changes) checks[field](value, others)
  Object.assign(member, Object.fromEntries(changes))
  return new Done('修改成功')
}

/** Deletes an account and signs it out everywhere. Its external sign-ins can then be bound to another account. */
export function deleteAccount(call: Call) {
  const { school, live, member, params } = call
  if (text(params.mem_ids) !== String(member.mem_id)) refuse('只能注销自己的账号')
  leaveClasses(call, member)
  school.members = school.members.filter((other) => other !== member)
  live.signOut(member)
  school.passwords.delete(member.uniquecode)
  for (const keys of [school.weixin, school.apple]) unbind(keys, member)
}

/** Removes the member's keys for an external sign-in. */
export function unbind(keys: Map<string, string>, { uniquecode }: Member) {
  for (const [key, owner] of keys) if (owner === uniquecode) keys.delete(key)
}
