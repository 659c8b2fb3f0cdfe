/*
 * Handles applications for a class, from asking to the decision, and leaving again. A place moves
 * from waiting to joined or refused, and a refused one can be put back to waiting. Requests are
 * checked first, then written through `changing`, which recounts the class and informs the people
 * concerned.
 */
import {
  Done,
  guardiansOf,
  isStaff,
  list,
  memberOf,
  notify,
  refuse,
  settleLinks,
  text,
  whole,
} from '../core/index.ts'
import type { Call, Family } from '../core/index.ts'
import { publicView } from './records.ts'
import {
  changing,
  classByCode,
  classById,
  IN_USE,
  isManager,
  isSelfOrChild,
  JOINED,
  managed,
  placeById,
  placeOf,
  placesIn,
  REFUSED,
  removePlace,
  savePlace,
  teacherRole,
  WAITING,
} from './roster.ts'
import type { Place } from './roster.ts'

export const joining: Family = {
  // Managers of the class don't need an approval.
  'POST /Unit.ClassMember/joinClass': (call) => {
    const { params, member, school } = call
    if (!isStaff(member)) refuse('仅教师可加入班级')
    const note = text(params.note) || refuse('任教学科不能为空')
    // The Set drops repeated codes, so no class is handled twice. An unknown code refuses the
    // whole request here, before anything is saved.
    const wanted = [...new Set(list(params.classcodes))].map((code) => classByCode(school, code))
    if (!wanted.length) refuse('请选择班级')
    if (wanted.some(({ status }) => status !== IN_USE)) refuse('等待校方审核班级')
    // Waiting and refused places stay in, so asking again updates them.
    const open = wanted.filter((schoolClass) => placeOf(school, schoolClass, member)?.status !== JOINED)
    if (!open.length) refuse('已加入班级')
    const heads = list(params.codes)
    // Roles are settled for all classes before the first save. `teacherRole` can refuse, and
    // inside the loop below that would leave some classes saved and others not.
    const places = open.map((schoolClass) => ({
      schoolClass,
      role: teacherRole(schoolClass, member, heads.includes(schoolClass.fromid)),
    }))
    for (const { schoolClass, role } of places) {
      const status = isManager(schoolClass, member) ? JOINED : WAITING
      // An existing application keeps its id and is replaced. Without one, the id is undefined and
      // `savePlace` takes a new one.
      const id = placeOf(school, schoolClass, member)?.id
      changing(call, schoolClass, () =>
        savePlace(school, { id, person: member, schoolClass, role, note, status }),
      )
    }
    // One class that still needs approval is enough for the waiting message.
    const isDone = open.every((schoolClass) => isManager(schoolClass, member))
    return new Done(isDone ? '加入成功' : '已申请，等待班级审核', open.length)
  },

  'POST /Unit.ClassMember/againJoin': (call) => {
    const { params, member, school } = call
    const place = placeById(school, params.id)
    if (!isSelfOrChild(school, member, place.person)) refuse('只能操作自己的申请')
    if (place.status !== REFUSED) refuse('无需再次申请')
    changing(call, place.schoolClass, () => savePlace(school, { ...place, status: WAITING }))
    return new Done('已再次申请', place.id)
  },

  'POST /Unit.ClassMember/noJoin': (call) => {
    const { params, member, school } = call
    const schoolClass = classById(school, params.classid)
    const leaver = memberOf(school, text(params.memcode)) ?? member
    if (!isSelfOrChild(school, member, leaver)) refuse('只能为自己或孩子退出班级')
    // This includes applications, so leaving also withdraws a waiting one.
    const places = placesIn(school, schoolClass).filter(({ person }) => person === leaver)
    if (!places.length) refuse('不是该班级成员')
    changing(call, schoolClass, () => places.forEach((place) => removePlace(school, place)))
    return new Done('退出成功', places.length)
  },

  'POST /Unit.ClassMember/verify': (call) => {
    const { params, member, school } = call
    const place = placeById(school, params.id)
    managed(place.schoolClass, member)
    if (place.status !== WAITING) refuse('该申请已处理')
    // Only 1 approves; 0 and any other number refuse.
    const status = whole(params.status) === JOINED ? JOINED : REFUSED
    changing(call, place.schoolClass, () => savePlace(school, { ...place, status }))
    call.live.tell([place.person.uniquecode], 'cmdMessage', 'userinfo')
    // `place` still holds the old status, so the decision is passed separately.
    tellFamily(call, place, status)
    return new Done(status === JOINED ? '已通过' : '已拒绝', place.id)
  },
}

/** Tells the guardians that a student was refused, who vanishes from their home page. A later decision replaces that. */
function tellFamily(call: Call, { id, person, schoolClass }: Place, status: Place['status']) {
  const link = { url: '/pages_teach/classes/index', query: { msgid: id } }
  // Comes before the early return, so that an approval settles the link too, and before `notify`,
  // so that the new message isn't affected.
  settleLinks(call, link)
  if (status === JOINED) return
  // If the class has no head teacher, name and mobile are empty strings and the message ends after
  // 班主任.
  const { classname, memname, mobile } = publicView(call.school, schoolClass)
  notify(call, guardiansOf(call.school, [person]), {
    title: '入班申请未通过',
    content: `${person.name}加入${classname}的申请未通过，请联系班主任${memname}${mobile}`,
    ...link,
  })
}
