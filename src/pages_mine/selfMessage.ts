export interface AccountRow {
  title: string
  /** The page in this folder. Deleting the account has none. */
  path?: string
}

interface AccountOwner {
  role?: string
  /** Whether the messaging platform's app is installed. */
  hasMessenger: boolean
  /** Whether the phone supports signing in with Apple. */
  hasApple: boolean
}

const isGrownUp = ({ role = '' }: AccountOwner) => ['teach', 'parent'].includes(role)

const ROWS: (AccountRow & { isFor?(owner: AccountOwner): boolean })[] = [
  { title: '个人照片', path: 'photo' },
  { title: '修改昵称', path: 'nickname' },
  { title: '重置密码', path: 'password' },
  { title: '更换手机号', path: 'tel', isFor: isGrownUp },
  { title: '年级学科', path: 'gradesubject', isFor: ({ role }) => role === 'teach' },
  // The maker's official account sends the notices.
  { title: '绑定推送码', path: 'pushercode', isFor: () => Boolean(import.meta.env.VITE_COMPANY) },
  // Always shown to students, who also sign in on other people's phones.
  { title: '绑定微信', path: 'weixin', isFor: (owner) => owner.hasMessenger || !isGrownUp(owner) },
  { title: '绑定苹果账号', path: 'apple', isFor: (owner) => owner.hasApple && isGrownUp(owner) },
  { title: '注销账号' },
]

export function accountRows(owner: AccountOwner): AccountRow[] {
  return ROWS.filter(({ isFor }) => !isFor || isFor(owner))
}
