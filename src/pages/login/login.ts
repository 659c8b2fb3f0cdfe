import { checkForm } from '@/lib/utils'

export type Port = 'school' | 'bureau'

const SAMPLE_MOBILE = '13800000000'

export const texts = {
  consent: '请先阅读服务,勾选同意！',
  failed: '登录未成功',
  severalAccounts: '手机号有多个账号，可在手机号前加拼音首字母再登录',
  severalHint: `手机登录提示多账号，在前加姓名拼音首字母，如张三zs${SAMPLE_MOBILE}`,
}

/** The texts and store keys of external sign-ins. */
export const externalWays = {
  wxLogin: {
    loading: '正在微信登录...',
    failed: '微信登录失败',
    unbound: '未绑定微信，需要登录后在我的->头像->绑定微信',
    /** The store key of the credential, which is also its name in the reply. */
    credential: 'openid',
    key: 'wxkey',
  },
  appleLogin: {
    loading: '正在苹果登录...',
    failed: '苹果登录失败',
    unbound: '未绑定苹果，需要登录后在我的->头像->绑定苹果账号',
    credential: 'appleid',
    key: 'applekey',
  },
} as const

/** The role according to the beginning of the account's name. */
export function roleOf(account: string): 'parent' | 'teach' | undefined {
  if (account.startsWith('par')) return 'parent'
  return account.startsWith('usr') ? 'teach' : undefined
}

/** Why a mobile number may have been refused: several accounts have it, or the role is wrong. */
export function troubleOf(
  message: string,
  account: string,
  port: Port,
  role: string,
): 'several' | 'role' | undefined {
  if (!checkForm(account, 'phone')) return undefined
  if (message.startsWith('多个账号')) return 'several'
  const mayBeElsewhere = port === 'bureau' || role === 'teach'
  return mayBeElsewhere && message.endsWith('账号不存在') ? 'role' : undefined
}
