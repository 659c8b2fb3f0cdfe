/*
 * Reads and sets two kinds of password: one stored on each class, changed by its managers, and a
 * personal one for each staff member, kept in `classTools.shared` by `uniquecode`.
 */
import { Done, isStaff, list, refuse, text } from '../core/index.ts'
import type { Family } from '../core/index.ts'
import { newPassword } from './records.ts'
import { changing, classById, isManager, managed } from './roster.ts'

const NONE = { tmppwd: '', sharenum: 0 }

export const passwords: Family = {
  'GET /Unit.SchoolClass/getTemppwd': ({ params, member, school }) => ({
    mem: isStaff(member) ? (school.classTools.shared.get(member.uniquecode) ?? NONE) : '',
    classes: school.classes
      .filter(
        (schoolClass) => list(params.id).includes(String(schoolClass.id)) && isManager(schoolClass, member),
      )
      .map(({ id, tmppwd }) => ({ id, tmppwd })),
  }),

  // With `mem_id`, sets the member's personal password; otherwise the password of the class `id`.
  'POST /Unit.SchoolClass/setTemppwd': (call) => {
    const { params, member, school } = call
    if (!params.mem_id) {
      const schoolClass = managed(classById(school, params.id), member)
      // A class's password is always generated; one sent in the form is ignored.
      const tmppwd = newPassword()
      changing(call, schoolClass, () => Object.assign(schoolClass, { tmppwd }))
      return new Done('密码已更换', { tmppwd })
    }
    if (!isStaff(member)) refuse('仅教师有共享密码')
    const tmppwd = text(params.tmppwd) || newPassword()
    // Generated passwords have six digits and pass as well.
    if (!/^\S{6,20}$/.test(tmppwd)) refuse('密码应为6到20位')
    // Replaces the whole entry, so `sharenum` starts again at 0.
    school.classTools.shared.set(member.uniquecode, { tmppwd, sharenum: 0 })
    return new Done('密码已更换', { tmppwd })
  },
}
