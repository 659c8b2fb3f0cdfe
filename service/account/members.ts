/*
 * Signs people in by password, by a platform's key or as a guest, and answers requests for the
 * school's basic data, profile changes, Apple bindings and account deletion. Each sign-in first
 * finds a member or refuses, then ends in `signIn`, which renews or opens a session and returns
 * the record that `accountOf` gathers from the school's tables. `school.apple` and `school.weixin`
 * lead from a key to a member code, so signing in is a direct lookup, while `accountOf` searches
 * their values to tell whether a member is bound.
 */
import {
  DICTIONARY,
  GRADES,
  GUEST,
  hasPosition,
  isPassword,
  isStaff,
  list,
  memberOf,
  ofMySchool,
  openSession,
  refuse,
  registrationsOf,
  renew,
  SCHOOL_ID,
  SignedIn,
  staffOf,
  SUBJECTS,
  termAt,
  text,
  textOf,
  UPLOAD_LIMITS,
  VERSIONS,
  whole,
} from '../core/index.ts'
import type { Family, Fields, Member, OpenCall, School } from '../core/index.ts'
import { changeProfile, deleteAccount, isForParents, isParent, signInNames, unbind } from './profile.ts'

export const unitMember: Family = {
  'GET /Unit.Member/pwdLogin': {
    anyone: (call) => {
      const { params, school } = call
      // Guests come first, as they have no name or password for `findAccount` to check.
      if (whole(params.guest) === 1) return signIn(call, guestOf(school))
      return signIn(call, findAccount(school, params))
    },
  },

  // Either `code`, from the platform, or `openid`, the key returned by an earlier sign-in.
  'GET /Unit.Member/wxLogin': {
    anyone: (call) => {
      const { params, school } = call
      const wxkey = text(params.openid) || text(params.code)
      const member = memberOf(school, school.weixin.get(wxkey) ?? '') ?? refuse('该微信未绑定账号')
      return signIn(call, member, { wxkey })
    },
  },

  'GET /Unit.Member/appleLogin': {
    anyone: (call) => {
      const { params, school } = call
      const applekey = text(params.appleid)
      const member = memberOf(school, school.apple.get(applekey) ?? '') ?? refuse('该苹果账号未绑定账号')
      return signIn(call, member, { applekey })
    },
  },

  'GET /Unit.Member/getSchool': {
    anyone: ({ params, school }) => {
      // Without a `unit_id`, or with 0, this is the demo's own school. Bureaus are searched before
      // schools, and a bureau is its own `bureau` in the answer, while a school names the one it
      // belongs to.
      const id = whole(params.unit_id) || SCHOOL_ID
      const ownBureau = school.bureaus.find((bureau) => bureau.id === id)
      const unit =
        ownBureau ?? school.schools.find((candidate) => candidate.id === id) ?? refuse('学校不存在')
      return {
        unit,
        school: 1,
        leave: [],
        grade: GRADES,
        subject: SUBJECTS,
        version: VERSIONS,
        dictionary: DICTIONARY,
        datatype: school.datatypes,
        appinfo: '',
        bureau: ownBureau ?? school.bureaus.find((bureau) => bureau.id === unit.bureau),
      }
    },
  },

  'POST /Unit.Member/update': ({ params, member, school }) => changeProfile(school, member, params),

  'POST /Unit.Member/bindApple': ({ params, member, school }) => {
    if (text(params.uniquecode) !== member.uniquecode) refuse('只能绑定自己的账号')
    const applekey = text(params.appleid) || refuse('苹果账号不能为空')
    const owner = memberOf(school, school.apple.get(applekey) ?? '')
    // Binding one's own key again is fine, and so is a key whose member no longer exists, as
    // `owner` is then undefined.
    if (owner && owner.uniquecode !== member.uniquecode) refuse('该苹果账号已绑定其他账号')
    // Must come before `set`: `unbind` is told the member but not the key, so it couldn't spare
    // the new one.
    unbind(school.apple, member)
    school.apple.set(applekey, member.uniquecode)
    return { applekey }
  },

  'POST /Unit.Member/delete': deleteAccount,
}

function findAccount(school: School, params: Fields): Member {
  const [name, password] = [text(params.nick), text(params.pwd)]
  // The bureau's port admits members with a `level`, every other port those without one. A name
  // can match several accounts here, for instance a number that a parent and a teacher share.
  const candidates = school.members.filter(
    (member) => Boolean(member.level) === (params.port === 'bureau') && signInNames(member).includes(name),
  )
  if (!name || !candidates.length) refuse('账号不存在')
  const fitting = candidates.filter((member) => isPassword(school.passwords, member, password))
  if (!fitting.length) refuse('密码不正确')
  // A teacher whose child is at the school may have the same password for both accounts.
  const own = fitting.filter((member) => isParent(member) === isForParents(params))
  // The edition decides only between several accounts with the same password, so a single match
  // signs in from either edition. If the edition leaves none or more than one, the sign-in is
  // refused.
  const [member, another] = fitting.length > 1 ? own : fitting
  return member && !another ? member : refuse('多个账号使用该手机号')
}

function guestOf(school: School): Member {
  // The guest borrows the first member's record for the school's fields, so the list must not be
  // empty. Whatever is personal has to be blanked below, including any such field that is added to
  // `Member` later.
  const host = school.members[0]!
  return {
    ...host,
    mem_id: 0,
    uniquecode: GUEST,
    nick: '',
    name: '游客',
    initials: '',
    mobile: '',
    guest: 1,
    avatar: '/uploads/avatar/guest-1.svg',
    depart_id: '',
    role_id: '',
    role_name: '',
    grade_ids: '',
    subject_ids: '',
    pushercode: '',
    nodes: [],
    classes: [],
    groupes: [],
  }
}

/** Signs a member in. An app does so at each start, which renews its session: a new one would leave old tokens valid. */
function signIn({ school, session }: OpenCall, member: Member, keys: Fields = {}): SignedIn {
  // Compares the objects themselves, not their ids. `guestOf` builds a new object for each call,
  // so a guest gets a new session every time.
  const isAgain = session?.member === member
  if (isAgain) renew(school, session)
  return new SignedIn(
    { ...accountOf(school, member), ...keys },
    isAgain ? session : openSession(school, member),
  )
}

/** The member's record, with all other data that the app needs after signing in. */
function accountOf(school: School, member: Member) {
  const settings = school.settings.get(member.uniquecode)
  // Later entries replace those of the member's record. A new teacher has `school_id` 0, for
  // example, so the reply names the school applied to instead. Members without stored settings get
  // no `config` at all.
  return {
    ...member,
    ...termAt(school.clock.now()),
    grade_names: list(member.grade_ids)
      .map((id) => textOf(GRADES, Number(id)))
      .join(','),
    applebind: [...school.apple.values()].includes(member.uniquecode) ? 1 : 0,
    wxbind: Number([...school.weixin.values()].includes(member.uniquecode)),
    departid: member.depart_id,
    school_id: member.school_id || member.applied_id || '',
    port: member.level ? 'bureau' : 'school',
    dutyes: isStaff(member) ? school.duty.filter(({ unit_id }) => unit_id === member.school_id) : [],
    sender: member.guest ? [] : leaveReaders(school, member),
    ...(settings && { config: JSON.stringify(settings) }),
    unitconfig: [ofMySchool(school.unitSettings, member)],
    reg: registrationsOf(school, member),
    totalconfig: UPLOAD_LIMITS,
  }
}

/**
 * Position ids, as `staffOf` and `hasPosition` take them.
 */
const LEADER = 8
const DORMITORY_KEEPER = 19
const GATE_KEEPER = 20

/** The people who may receive copies of leaves. The head is listed by member code, the others by id. */
export function leaveReaders(school: School, member: Member) {
  return staffOf(school, member.school_id, LEADER, DORMITORY_KEEPER, GATE_KEEPER).map((reader) => {
    const { mem_id, uniquecode, name, role_name, role_id, school_id } = reader
    // Whoever holds the head's position is listed by code, even with one of the other positions
    // besides. Code that reads these ids must accept both forms.
    return { id: hasPosition(reader, LEADER) ? uniquecode : mem_id, name, role_name, role_id, school_id }
  })
}
