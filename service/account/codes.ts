import { randomInt, randomUUID } from 'node:crypto'
import { Done, MINUTE, refuse, text } from '../core/index.ts'
import type { Fields, School } from '../core/index.ts'

const CODE_LIFE = 5 * MINUTE
const MOST_TRIES = 5

export interface SmsCode {
  key: string
  code: string
  until: number
  tries: number
}

/** Creates a code and shows it in the terminal, since the demo sends no text messages. */
export function sendCode(school: School, mobile: string): Done {
  const [key, code] = [randomUUID(), String(randomInt(100_000, 1_000_000))]
  school.account.codes.set(mobile, { key, code, until: school.clock.now() + CODE_LIFE, tries: 0 })
  console.info(`[school service] SMS to ${mobile}: ${code}`)
  return new Done('验证码已发送', '', { key, interval: CODE_LIFE })
}

/** Checks and uses up the request's code. Call it after all other checks, so that a refused form can be sent again. */
export function spendCode(school: School, { mobile, verify, verify_id }: Fields) {
  const { codes } = school.account
  const sent = codes.get(text(mobile))
  if (!sent || sent.key !== verify_id || sent.until < school.clock.now() || sent.tries >= MOST_TRIES)
    refuse('验证码已失效，请重新获取')
  sent.tries += 1
  if (sent.code !== text(verify)) refuse('验证码不正确')
  codes.delete(text(mobile))
}
