import type { Reply } from '@/lib/http'
import type { Open, User, UserInfo } from '@/store'

/** A member as the sign-in replies tell it, with what the app keeps beside the member record. */
export interface Account extends UserInfo {
  port?: string
  nodes?: Open[]
  dutyes?: Open[]
  sender?: Open[]
  /** JSON text */
  config?: string
  unitconfig?: Open
  reg?: Open[]
  totalconfig?: User['totalconfig']
}

export interface SignIn {
  /** Signs in again with what is stored, unseen. */
  _initLogin(): void
  pwdLogin(nick: string, pwd: string): Promise<void>
  wxLogin(openid: string): Promise<void>
  appleLogin(appleid: string): Promise<void>
  /** Makes a sign-in reply the signed-in state; false for an account of another edition. */
  dealLoginInfo(response: Reply<Account>, callback?: () => void): Reply<Account> | false
  /**
   * Signs out. Of the user record stay the fields named ("username#openid") and those of the device;
   * null keeps nothing.
   */
  resetUser(keep?: string | null): void
  getSchool(params?: Open): Promise<Reply>
  /** Fetches the lists and logs in on the socket; nothing while nobody is signed in. */
  loginSocket(): Promise<unknown> | undefined
  logoutSocket(): Promise<unknown>
}

declare module './app' {
  interface App extends SignIn {}
}
