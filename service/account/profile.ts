import { Done, refuse, text, whole } from '../core/index.ts'
import type { Call, Fields, Member, School } from '../core/index.ts'

/** What people may change of their own record, with the checks that each field has to pass. */
const changes: Record<string, (school: School, member: Member, value: string) => void> = {
  avatar(_school, member, value) {
    if (!/^\/uploads\/[\w/-]+\.(jpe?g|png|gif|bmp|webp)$/i.test(value)) refuse('请上传图片作为头像')
    member.avatar = value
  },

  // One signs in by it, so it belongs to one person and looks like nobody's number.
  nick(school, member, value) {
    if (value.length < 2 || value.length > 30) refuse('昵称长度为2到30个字符')
    const isTaken = ({ nick, uniquecode, mobile }: Member) => [nick, uniquecode, mobile].includes(value)
    if (school.members.some((other) => other !== member && isTaken(other))) refuse('昵称已被使用')
    member.nick = value
  },
}

export function changeProfile(school: School, member: Member, params: Fields): Done {
  if (whole(params.mem_id) !== member.mem_id) refuse('只能修改自己的信息')
  const fields = Object.keys(changes).filter((field) => field in params)
  if (!fields.length) refuse('没有要修改的信息')
  for (const field of fields) changes[field]!(school, member, text(params[field]).trim())
  return new Done('修改成功')
}

/** The account is gone, on all its devices. */
export function deleteAccount({ school, live, member, params }: Call) {
  if (text(params.mem_ids) !== String(member.mem_id)) refuse('只能注销自己的账号')
  school.members = school.members.filter((other) => other !== member)
  live.logoutMember(member)
  school.passwords.delete(member.uniquecode)
  for (const [token, session] of school.sessions) if (session.member === member) school.sessions.delete(token)
}
