/*
 * Lets people prove a phone number with a code in order to reset a password, change their number
 * or register. This takes two requests: `sendSms` makes the check that fits the purpose and stores
 * a code, then the operation repeats that check, spends the code and only then writes to the
 * school's tables. `updatePass` needs no code, as it works on the signed-in member. A number may
 * belong to a parent and a teacher at once, so lookups tell the two kinds of account apart.
 */
import { randomBytes } from 'node:crypto'
import { digest, Done, refuse, Register, SCHOOL_ID, text } from '../core/index.ts'
import type { Family, Fields, Member, School } from '../core/index.ts'
import { sendCode, spendCode } from './codes.ts'
import { checkGrades, checkOwner, checkSubjects, isForParents, isParent } from './profile.ts'
import { APPLICATION } from './seed.ts'
import type { Application } from './seed.ts'

const CHARACTER_KINDS = [/\d/, /[a-z]/i, /[^\da-z]/i]
const SHORTEST_PASSWORD = 6

export const credentials: Family = {
  // Anybody can call this, so the answer must not reveal who owns the number.
  'GET /Unit.Member/getMobileUser': {
    anyone: ({ params, school }) => {
      const mobile = mobileOf(params)
      // A parent's number is free for a teacher's account, but also gets a new password in the teachers' edition.
      const other = usersOf(school, mobile).length ? { mobile } : undefined
      return applicationOf(school, mobile, isForParents(params)) ?? other
    },
  },

  'POST /Unit.Member/sendSms': {
    anyone: ({ params, school, member }) => {
      const mobile = mobileOf(params)
      // The purpose decides what must hold: a new applicant needs a number without a teacher's
      // account or open application, a member who changes numbers needs a free one, and a
      // forgotten password needs an owner. `member` is tested because strangers can call this too.
      if (params.flag === 'register') checkApplicant(school, mobile)
      else if (member && params.mem_id) checkFree(school, mobile, isParent(member))
      else ownerOf(school, params)
      return sendCode(school, mobile)
    },
  },

  'POST /Unit.Member/smsResetpwd': {
    anyone: ({ params, school, live }) => {
      const owner = ownerOf(school, params)
      const password = repeatedPassword(params)
      spendCode(school, params)
      school.passwords.set(owner.uniquecode, digest(password))
      // Without a session as second argument, nobody stays signed in, unlike in `updatePass`,
      // which spares the caller's.
      live.signOut(owner)
      return new Done('密码已重置')
    },
  },

  'POST /Unit.Member/updatePass': ({ params, school, live, member, session }) => {
    checkOwner(member, params)
    school.passwords.set(member.uniquecode, digest(repeatedPassword(params)))
    live.signOut(member, session)
    return new Done('密码已修改')
  },

  'POST /Unit.Member/updateMobile': ({ params, school, member }) => {
    checkOwner(member, params)
    const mobile = mobileOf(params)
    // Checked again, as somebody may have taken the number since the code was sent.
    checkFree(school, mobile, isParent(member))
    spendCode(school, params)
    member.mobile = mobile
    return new Done('手机号已更换')
  },

  'POST /Unit.Member/register': { anyone: ({ params, school }) => register(school, params) },
}

/** Creates the account immediately. New teachers can't see the school's records until it gives them a position. */
function register(school: School, params: Fields): Done {
  const mobile = mobileOf(params)
  const [grade_ids, subject_ids] = [text(params.grade_ids), text(params.subject_ids)]
  const name = text(params.name).trim() || refuse('姓名不能为空')
  checkApplicant(school, mobile)
  checkGrades(grade_ids)
  checkSubjects(subject_ids)
  // Without a password of their own, people get twelve random hex digits. The reply returns them,
  // as nobody could know them otherwise.
  const pwd = text(params.pwd) ? soundPassword(text(params.pwd)) : randomBytes(6).toString('hex')
  spendCode(school, params)
  // `school_id` stays 0 until the school accepts the teacher, and `applied_id` keeps which school
  // that is.
  const place = { grade_ids, subject_ids, school_id: 0, applied_id: SCHOOL_ID }
  const person = { name, initials: '', gender: 1, mobile, ...place } as const
  const { uniquecode } = new Register(school, school.clock.now(), school.members).add('usr', person)
  school.passwords.set(uniquecode, digest(pwd))
  return new Done('注册成功', { pwd })
}

function mobileOf({ mobile }: Fields): string {
  // Eleven digits without spaces or a country code: a 1, a digit from 3 to 9, and nine more.
  return /^1[3-9]\d{9}$/.test(text(mobile)) ? text(mobile) : refuse('手机号格式不对')
}

const usersOf = (school: School, mobile: string) =>
  school.members.filter((member) => member.mobile === mobile)

/** A number can have an account for a parent, and one for a teacher. */
const isTaken = (school: School, mobile: string, byParent: boolean) =>
  usersOf(school, mobile).some((member) => isParent(member) === byParent)

function applicationOf(school: School, mobile: string, ofParent = false): Application | undefined {
  // An existing account outranks any stored application. Otherwise the result can also be a
  // deleted application, so callers must look at `delete_time`.
  if (isTaken(school, mobile, ofParent)) return { mobile, status: APPLICATION.approved, delete_time: null }
  // An approved application only counts as long as an account with its number exists.
  return school.account.applications.find(
    (row) => row.mobile === mobile && row.status !== APPLICATION.approved,
  )
}

function ownerOf(school: School, params: Fields): Member {
  const users = usersOf(school, mobileOf(params))
  // Accounts of the edition's kind come first. If there are none, the other kind counts, so a
  // parent's number also works in the teachers' edition. Two accounts of the same kind are
  // refused, as nothing tells them apart.
  const own = users.filter((member) => isParent(member) === isForParents(params))
  const [owner, another] = own.length ? own : users
  if (another) refuse('多个账号使用该手机号，请联系学校管理员')
  return owner ?? refuse('手机号未注册')
}

function checkFree(school: School, mobile: string, forParent = false) {
  if (isTaken(school, mobile, forParent)) refuse('该手机号已被使用')
}

function checkApplicant(school: School, mobile: string) {
  checkFree(school, mobile)
  // Strictly `null`: without an application the value is `undefined`, and a deleted one has a
  // time, so both may apply.
  if (applicationOf(school, mobile)?.delete_time === null) refuse('该手机号已提交过申请')
}

function soundPassword(password: string): string {
  // `spring-26` has all three kinds, `abcdefgh` just one. Any character besides digits and the
  // letters a to z counts as the third kind.
  const kinds = CHARACTER_KINDS.filter((kind) => kind.test(password)).length
  if (password.length < SHORTEST_PASSWORD || kinds < 2) refuse('密码至少6位，且包含数字、字母、符号中的两种')
  return password
}

function repeatedPassword({ pwd, repwd }: Fields): string {
  return text(pwd) === text(repwd) ? soundPassword(text(pwd)) : refuse('两次密码输入不一致')
}
