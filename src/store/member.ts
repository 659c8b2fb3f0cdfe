import type { User, UserInfo } from './state'

/** Credentials. They are only kept in the secure storage, never in the normal one. */
export const SECRETS = ['pwd', 'openid', 'appleid'] as const

/** The names of secrets in the member's record, which a sign-in reply repeats there. */
const MEMBER_SECRETS: string[] = [...SECRETS, 'wxkey', 'applekey']

/** Fields that screens use as text without checking. */
const TEXTS = ['uniquecode', 'name', 'nick', 'avatar', 'mobile', 'schoolcode']

export const memberCodeOf = (user?: User) => user?.userInfo?.uniquecode ?? ''

/** Whether the member has to sign in again. Until then, their record and unsent text are kept. */
export const isExpired = ({ token, expired }: User) => Boolean(token) && token === expired

/** The user record without its secrets, for the normal storage. */
export function withoutSecrets(user: User): User {
  const fields = Object.entries(user.userInfo ?? {}).filter(([name]) => !MEMBER_SECRETS.includes(name))
  return { ...user, pwd: '', openid: '', appleid: '', userInfo: Object.fromEntries(fields) }
}

/** Corrects wrong types in the member's record. It is stored, so an error would affect every later start. */
export function mendMember(member: UserInfo): void {
  for (const field of TEXTS) {
    const value = member[field]
    if (value !== undefined && typeof value !== 'string')
      member[field] = typeof value === 'number' ? String(value) : ''
  }
}
