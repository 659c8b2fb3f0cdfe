import type { User, UserInfo } from './state'

/** Each of these signs a person in, so they live in the secure store and never in plain storage. */
export const SECRETS = ['pwd', 'openid', 'appleid'] as const

/** A sign-in reply repeats `openid` and `appleid` in the member record under these names. */
const MEMBER_SECRETS: string[] = [...SECRETS, 'wxkey', 'applekey']

/** What screens treat as text without asking. */
const TEXTS = ['uniquecode', 'name', 'nick', 'avatar', 'mobile', 'schoolcode']

export const memberCodeOf = (user?: User) => user?.userInfo?.uniquecode ?? ''

/** The member must sign in again. Their record stays until then, and so does what they write. */
export const isExpired = ({ token, expired }: User) => Boolean(token) && token === expired

/** The user record as plain storage may hold it. */
export function withoutSecrets(user: User): User {
  const fields = Object.entries(user.userInfo ?? {}).filter(([name]) => !MEMBER_SECRETS.includes(name))
  return { ...user, pwd: '', openid: '', appleid: '', userInfo: Object.fromEntries(fields) }
}

/** The member record comes from the service and is stored, so one wrong type would break every later start. */
export function mendMember(member: UserInfo): void {
  for (const field of TEXTS) {
    const value = member[field]
    if (value !== undefined && typeof value !== 'string')
      member[field] = typeof value === 'number' ? String(value) : ''
  }
}
