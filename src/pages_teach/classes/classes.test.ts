import { describe, expect, it, vi } from 'vitest'
import { h, type Component } from 'vue'
import { childrenOf } from '@/app/user-contact'
import { deferred, mountPage } from '@/common/page.fixture'
import { faultOf } from '@/kit/forms/rules'
import '@/lib'
import { api } from '@/lib/api'
import type { Reply } from '@/lib/http'
import { feedback } from '@/runtime/feedback'
import { $uStore, state } from '@/store'
import { departmentChoice, formOf, namesAnotherClass, RULES } from './add'
import { differences, headText, stateTag, teachersTogether, withRow, type BatchRow } from './batch'
import { getHeader, viewerFlags } from './class-record'
import { codeFault, emptyForm as joinForm, joinObstacle, scannedCode, withoutClass } from './join'
import { getItem, gradeGroups, obstacleOf, toRows } from './list'
import { memberActions, offeredRoles, removalText } from './mems'
import { getYearmonth, keyFault, newStudent, tipOf, withStudent, type StudentInfo } from './stureg'
import Registration from './stureg.vue'

const me = { uniquecode: 'usr1', mem_id: 1 }

describe('the class list', () => {
  it.each([
    [{ mastercode: 'usr1', header: '1' }, 2, 1, true],
    [{ headercodes: ['usr2', 'usr1'] }, 1, 1, false],
    [{ masterid: 1, mastercode: 'usr2' }, 0, 0, true],
    [{}, 0, 0, false],
  ])('reads %j as mastered %i, headed %i, managed %s', (fields, mastered, headed, manages) => {
    expect(viewerFlags({ id: 1, ...fields }, me)).toEqual({ mastered, headed })
    expect(getHeader({ id: 1, ...fields }, me)).toBe(manages)
  })

  it('puts own classes first, and groups from the eleventh on', () => {
    const records = Array.from({ length: 11 }, (_, id) => ({
      id,
      grade_id: id < 9 ? '10' : '9',
      class_name: `${12 - id}`,
    }))
    const rows = toRows([{ ...records[0], mastercode: 'usr1' }, ...records.slice(1)], me)
    expect(rows.map(({ id }) => id)).toEqual([0, 10, 9, 8, 7, 6, 5, 4, 3, 2, 1])
    expect(gradeGroups(rows.slice(1))).toEqual([])
    const groups = gradeGroups(rows, [{ value: '9', text: '八年级', stagename: '初中' }])
    expect(groups.map(({ title, rows }) => [title, rows.length])).toEqual([
      ['初中八年级', 2],
      ['', 9],
    ])
  })

  it.each([
    [{ status: 1, masterid: 1, school_id: 3 }, '修改班级,解散班级,加入班级,学生流失', ''],
    [{ status: -1, header: 1, classmemid: 4, classmemstatus: '' }, '修改班级', '创建的班级正在审核中...'],
    [{ status: 1, classmemid: 3, classmemstatus: 0 }, '再加入,退出班级', '加入已被拒绝'],
    [{ status: 1 }, '', ''],
    [{ status: 1, classmemid: 3, classmemstatus: '-1' }, '退出班级', '加入审核中...'],
  ])('offers for %j: %s', (fields, actions, obstacle) => {
    expect([getItem({ id: 1, ...fields }, me).join(), obstacleOf({ id: 1, ...fields })]).toEqual([
      actions,
      obstacle,
    ])
  })

  it('gives a parent a menu only while an own child waits', () => {
    const stumem = [
      { uniquecode: 'stu1', secondparent: 1 },
      { uniquecode: 'stu2', firstparent: 2 },
    ]
    const actions = (waites: string[]) =>
      getItem({ id: 1, classmemid: 3, classmemstatus: -1, waites }, me, childrenOf({ stumem }, me))
    expect([actions(['stu1']), actions(['stu2'])]).toEqual([['退出班级'], []])
  })
})

it('the class form checks the year, and tells a renamed class from another one', () => {
  const years = ['2022-2024', '0202-2023', '2022/2023']
  expect(years.map((year) => !faultOf(year, RULES.year))).toEqual([true, false, false])
  const saved = formOf({ id: 1, username: '七年级1班', noname: 1, grade_id: 8 })
  expect(saved.classname).toBe('')
  expect(['8', '', '9'].map((grade_id) => namesAnotherClass({ ...saved, grade_id }, saved))).toEqual([
    false,
    false,
    true,
  ])
  expect(departmentChoice({ id: 1, fullname: '&nbsp;&nbsp;&nbsp;语文组' }).text).toBe('--语文组')
})

describe('joining', () => {
  it('takes only class codes', () => {
    expect(['act=add&code=cls1&code=x', 'barcode=1'].map(scannedCode)).toEqual(['cls1', ''])
    const codes = ['clsabcdefghijklm', 'cls123456789012', 'CLS1234567890123']
    expect(codes.map(codeFault)).toEqual(['', '非法班级码', '非法班级码'])
  })

  it.each([
    [{ status: -1 }, '等待校方审核班级'],
    [{ status: 0 }, '校方禁用该班级'],
    [{ classmemid: 2, classmemstatus: -1 }, '等待班级审核...'],
    [{ classmemid: 2, classmemstatus: 1 }, '已加入班级'],
    [{ classmemid: 2, classmemstatus: 0 }, ''],
  ])('checks %j', (view, text) => expect(joinObstacle(view)).toBe(text))

  it('forgets a removed class everywhere in the form', () => {
    const form = { ...joinForm(), index: 2, classcode: 'b', codes: 'a,b' }
    expect(withoutClass(form, 'b', 1)).toMatchObject({ index: 0, classcode: '', codes: 'a' })
    expect(withoutClass(form, 'a', 0)).toMatchObject({ index: 1, classcode: 'b', codes: 'b' })
  })
})

describe('members', () => {
  it.each([
    ['teach', 'parent', { mobile: '13900000001' }, '电话'],
    ['teach', 'stu', {}, ''],
    ['teach', 'teach', { uniquecode: 'usr1' }, '角色'],
    ['teach', 'teach', { uniquecode: 'usr2' }, ''],
    ['stu', 'teach', {}, '角色,监护,学习'],
    ['stu', 'parent', { uniquecode: 'stu1' }, '监护'],
    ['stu', 'parent', { uniquecode: 'stu2' }, ''],
    ['wait', 'teach', {}, ''],
  ])('on the list %s a %s who is no manager gets for %j "%s"', (list, role, row, actions) => {
    const viewer = { role, uniquecode: 'usr1', isManager: false, childCodes: ['stu1'] }
    expect(memberActions(list, { id: 1, ...row }, viewer).join()).toBe(actions)
  })

  it.each([
    [['甲'], '甲将离开班级'],
    [['甲', '乙', '丙', '丁'], '甲、乙、丙等4人将离开班级'],
  ])('names who is deleted: %j', (names, text) => expect(removalText(names)).toBe(text))

  it('only the master appoints a head teacher', () => {
    const offers = [
      offeredRoles(7, true),
      offeredRoles(5, true),
      offeredRoles(7, false),
      offeredRoles('5', false),
    ]
    expect(offers.map((roles) => roles.map(({ value }) => value))).toEqual([[7, 5], [5], [7], []])
  })
})

describe('the teachers’ batch', () => {
  const chinese = { id: 1, teachid: 11, subjectid: 1, note: '语文', role: 7, status: 1 }
  const maths = { id: 2, teachid: 12, subjectid: 2, note: '数学', role: 7, status: 0 }
  const saved = [chinese, maths]

  it.each<[string, BatchRow, string, object[]]>([
    ['nothing changed', { ...chinese, teachid: '11' }, '通过,拒绝', []],
    ['a changed role', { ...chinese, role: 5 }, '待修改,拒绝', [{ id: 1, role: 5, update: 1 }]],
    [
      'a teacher replaced through an empty form',
      { ...chinese, id: 0, teachid: 13 },
      '待加入,拒绝',
      [
        { id: 1, delete: 1 },
        { id: 0, teachid: 13 },
      ],
    ],
    [
      'a form filled from another row',
      { ...maths, id: 1, teachid: 11 },
      '通过,待加入',
      [
        { id: 2, delete: 1 },
        { id: 0, note: '数学' },
      ],
    ],
    [
      'a second subject',
      { ...chinese, subjectid: 3, note: '历史' },
      '待加入,通过,拒绝',
      [{ id: 0, note: '历史' }],
    ],
  ])('%s', (_, row, states, sent) => {
    const rows = withRow(saved, row)
    expect(rows.map((each) => stateTag(each, saved).text).join()).toBe(states)
    expect(differences(saved, rows)).toMatchObject(sent)
  })

  it.each([
    ['chosen again', 0, { teachid: 13 }, '2:12 0:13 4:14'],
    ['chosen in place of another', 4, { teachid: 13 }, '2:12 4:13'],
    ['replaced', 4, { teachid: 15 }, '2:12 3:13 4:15'],
    ['replaced through an empty form', 0, { teachid: 15 }, '0:15 3:13 4:14'],
  ])('of three teachers of one subject, one is %s', (_, id, change, expected) => {
    const rows = [maths, { ...maths, id: 3, teachid: 13 }, { ...maths, id: 4, teachid: 14 }]
    const after = withRow(rows, { ...maths, id, ...change })
    expect(after.map((row) => `${row.id}:${row.teachid}`).join(' ')).toBe(expected)
  })

  it("warns only before the class's last head teacher goes", () => {
    const head = { ...chinese, role: 5 }
    const refused = { ...maths, role: 5 }
    expect(headText([head, refused], [chinese, refused])).toBe('班级将没有班主任')
    expect(headText([head, maths], [{ ...head, id: 0, teachid: 13 }, maths])).toBe('')
    expect(headText([refused, chinese], [refused])).toBe('')
  })

  const waiting = { ...chinese, id: 3, teachid: 13, status: -1 }
  const own = { ...chinese, id: 0, teachid: 14 }

  // Rows are written as id, teacher and role; a slash separates the results of both answers.
  it.each<[string, BatchRow[], BatchRow[], string]>([
    ['different rows', [{ ...chinese, role: 5 }, maths], [chinese], '1:11:5'],
    ['a role, and the subject', [{ ...chinese, note: '历史' }], [{ ...chinese, role: 5 }], '1:11:5'],
    ['the same', [{ ...chinese, teachid: 14 }], [{ ...chinese, teachid: '14' }], '1:14:7'],
    ['one place', [{ ...chinese, teachid: 13 }], [{ ...chinese, teachid: 14 }], '1:14:7 / 1:13:7'],
    ['a role, and the teacher', [{ ...chinese, teachid: 13 }], [{ ...chinese, role: 5 }], '1:11:5 / 1:13:7'],
    ['a place, replaced by both', [{ ...chinese, id: 3, teachid: 13 }], [own], '3:14:7 / 3:13:7'],
    ['a request whose reply got lost', [{ ...own, id: 3 }], [own], '3:14:7'],
    ['a place, and an applicant', [chinese, waiting], [own], '0:14:7 3:13:7'],
    ['a removed teacher', [], [{ ...chinese, role: 5 }], '0:11:5 / '],
    ['a teacher removed here', [{ ...chinese, role: 5 }], [], ' / 1:11:5'],
  ])('two managers change %s', (_, newest, edited, expected) => {
    const [mine, theirs] = [true, false].map((isOwnFirst) =>
      teachersTogether(newest, saved, edited, isOwnFirst)
        .map(({ id, teachid, role }) => [id, teachid, role].join(':'))
        .join(' '),
    )
    expect(mine === theirs ? mine : `${mine} / ${theirs}`).toBe(expected)
  })
})

describe('the registration', () => {
  it('reads an entry month however it is written', () => {
    expect(['2024年9月', '2024', '2024. 11', '202403', ''].map(getYearmonth)).toEqual([
      '2024-09',
      '2024-09',
      '2024-11',
      '2024-03',
      '',
    ])
  })

  it.each([
    ['stu1', '检查学生码是否正确'],
    ['1101', '检查身份证是否18位'],
    ['abcdefghijklmnopqr', '检查身份证是否正确'],
    ['11010519491231002X', ''],
  ])('checks the key %s', (key, fault) => expect(keyFault(key)).toBe(fault))

  it('fills in a student’s data, but keeps guardians that the service doesn’t tell', () => {
    const record = newStudent({ name1: '何立', background: '/uploads/a.jpg' })
    const found = withStudent(record, {
      id: 7,
      name: '何知行',
      status: 0,
      classmemstatus: '',
      first_name: '',
    })
    expect([found.name, found.name1, found.background, tipOf(found)]).toEqual([
      '何知行',
      '何立',
      '',
      '学生：在校',
    ])
  })

  describe('one student after another', () => {
    const last = { id: 30, uniquecode: 'stu1010000000030', name: '陆子墨', idcard: '110105194912310038' }
    const family = { second_name: '夏婉清', second_relation: '母亲', second_mobile: '13912340002' }
    const next = { name: '温以宁', idcard: '11010519491231002X' }

    function openForm(role: string, found: StudentInfo = { ...last, ...family, background: '/a.jpg' }) {
      $uStore('vuex_user', { ...state.vuex_user, token: 'a', userInfo: { uniquecode: 'usr1' }, role })
      vi.spyOn(Element.prototype, 'scrollIntoView').mockReturnValue()
      const lookup = vi.spyOn(api, 'stuInfo').mockReset()
      const send = vi.spyOn(api, 'stuReg').mockReset().mockResolvedValue({})
      const { page } = mountPage({ ...(Registration as Component), render: () => h('div') })
      const form = page as InstanceType<typeof Registration>
      Object.assign(form, { classinfo: { id: 1 } })
      form.open(withStudent(newStudent(), found))
      return { form, lookup, send }
    }

    it.each([
      ['teach', ''],
      ['parent', family.second_name],
    ])('is an empty form, with a family’s guardians: %s', async (role, name2) => {
      const { form, lookup, send } = openForm(role)
      await form.resetFormdata()
      expect(form.formData).toMatchObject({ name: '', idcard: '', background: '', name2 })
      Object.assign(form.formData, { ...next, name1: '温良' })
      // Without an answer, nobody can tell whether the student has guardians already.
      lookup.mockResolvedValueOnce({ isLost: true })
      await form.submit()
      expect(send).not.toHaveBeenCalled()
      lookup.mockResolvedValueOnce({ status: 400, msg: '姓名与身份证号不匹配' })
      await form.submit()
      expect(send.mock.lastCall?.[0]).toMatchObject({ ...next, id: '', uniquecode: '', name1: '温良', name2 })
    })

    it('who is registered already is shown before anything is sent', async () => {
      const { form, lookup, send } = openForm('parent')
      await form.resetFormdata()
      Object.assign(form.formData, { ...next, background: '/b.jpg', name1: '温良', mobile2: '13912340003' })
      const found = {
        ...next,
        id: 31,
        uniquecode: 'stu1010000000031',
        background: '/c.jpg',
        first_name: '温父',
      }
      lookup.mockResolvedValueOnce({ status: 200, data: found })
      await form.submit()
      // The sibling's mother isn't this child's.
      const shown = { ...next, background: '/b.jpg', name1: '温父', name2: '', mobile2: '13912340003' }
      expect(form.formData).toMatchObject(shown)
      expect(send).not.toHaveBeenCalled()
    })

    it('whose number is somebody else’s isn’t sent, and keeps what was typed, or shows who that is', async () => {
      const { form, lookup, send } = openForm('teacher', {})
      const modal = vi.spyOn(feedback, 'modal')
      const answer = (confirm: boolean) =>
        modal.mockResolvedValueOnce({ errMsg: '', confirm, cancel: !confirm })
      Object.assign(form.formData, { ...next, name1: '温良' })
      lookup.mockResolvedValue({ status: 200, data: { ...last, ...family, idcard: next.idcard } })
      answer(false)
      await form.submit()
      expect(form.formData).toMatchObject({ ...next, name1: '温良', name2: '' })
      answer(true)
      await form.submit()
      const stored = { name: last.name, idcard: next.idcard, name1: '', name2: family.second_name }
      expect(form.formData).toMatchObject(stored)
      expect(send).not.toHaveBeenCalled()
    })
  })

  it.each([
    [{ name: '陆小满' }, '陆小满'],
    [{ background: '/b.jpg' }, ''],
    [{}, '陆子墨'],
  ])('with %o filled in while a pupil’s own record is looked up, is about “%s”', async (typed, name) => {
    const uniquecode = 'stu1010000000030'
    $uStore('vuex_user', { ...state.vuex_user, token: 'a', userInfo: { uniquecode }, role: 'stu' })
    const lookup = deferred<Reply<unknown>>()
    vi.spyOn(api, 'stuInfo').mockReset().mockReturnValueOnce(lookup.promise)
    const { page } = mountPage({ ...(Registration as Component), render: () => h('div') })
    const form = page as InstanceType<typeof Registration>
    form.open(newStudent())
    const isShown = form.showOwn()
    Object.assign(form.formData, typed)
    lookup.resolve({ status: 200, data: { id: 30, uniquecode, name: '陆子墨', first_name: '陆远' } })
    await isShown
    expect(form.formData).toMatchObject({ ...typed, name, name1: '陆远' })
  })
})
