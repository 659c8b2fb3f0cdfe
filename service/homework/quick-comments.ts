import { Done, found, isStaff, mine, nextId, pageOf, refuse, removeRow, text } from '../core/index.ts'
import type { Call, Family } from '../core/index.ts'

const own = ({ school, member }: Call, id: unknown) =>
  mine(found(school.homework.quickComments, id), 'memid', member)

const phraseOf = ({ params }: Call) => text(params.text).trim() || refuse('评语不能为空')

export const quickComments: Family = {
  'GET /Course.Review/index': ({ school, member, params }) => {
    const rows = school.homework.quickComments.filter(({ memid }) => memid === member.mem_id)
    return pageOf(
      rows.sort((a, b) => b.quotes - a.quotes || b.id - a.id),
      params,
    )
  },

  'POST /Course.Review/add': (call) => {
    const { school, member } = call
    if (!isStaff(member)) refuse('只有老师可以添加评语')
    const id = nextId(school)
    const { school_id, mem_id: memid } = member
    school.homework.quickComments.push({ id, school_id, memid, text: phraseOf(call), quotes: 0 })
    return new Done('添加成功', id)
  },

  'POST /Course.Review/update': (call) => {
    own(call, call.params.id).text = phraseOf(call)
    return new Done('修改成功', 1)
  },

  'POST /Course.Review/delete': (call) => {
    removeRow(call.school.homework.quickComments, own(call, call.params.ids))
    return new Done('删除成功', 1)
  },

  'POST /Course.Review/quote': (call) => ++own(call, call.params.id).quotes,
}
