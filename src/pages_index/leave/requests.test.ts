import { beforeEach, describe, expect, it } from 'vitest'
import { adjustedFields, adjustment } from './adjustment'
import { leaveForm, leaveRequest, storedParties, type Draft } from './askleave'
import { lengthOf, textOfLength } from './duration'
import { getItemData, type LeaveRecord } from './record'
import { extensionForm, extensionRequest } from './releave'
import { CLASS, enterSchool, STUDENT } from './school.fixture'

const HEAD = { id: '11', name: '班主任林' }
const FATHER = { id: 'par31', name: '爸爸陆' }

beforeEach(() => enterSchool())

function request(values: Partial<Draft['formData']>, draft: Partial<Draft> = {}) {
  return leaveRequest({
    leaveclass: 1,
    classitem: CLASS,
    memitem: STUDENT,
    approvalList: [HEAD, { id: '12', name: '德育处周' }],
    sendList: [FATHER],
    annexList: [],
    formData: { ...leaveForm(), class_id: '9', length: lengthOf('3.0d'), ...values },
    ...draft,
  })
}

describe('a new leave', () => {
  it('carries the agreement of the teacher who asks, and nothing empty', () => {
    expect(request({ length: lengthOf('2.30h') })).toEqual({
      class_id: '9',
      classname: '七年级1班',
      depart_id: 3,
      unit_id: 5,
      name: '陆子墨',
      duration: '2.30h',
      approver: expect.stringMatching(
        /"result":1,"shendate":\d+},{"id":"12","name":"德育处周","result":0}]$/,
      ),
      ccer: JSON.stringify([{ ...FATHER, result: 0 }]),
    })
  })

  it.each<[Partial<Draft['formData']>, Partial<Draft>, string]>([
    [{}, { approvalList: [] }, '未选择主送人'],
    [{}, { approvalList: [{ id: '12', name: '德育处周' }] }, '学生请假第一审批人是班主任'],
    [{}, { sendList: [{ id: '19', name: '宿管方' }] }, '抄送宿管必须填写宿舍号'],
    [{ length: lengthOf('0.0d') }, {}, '未设置请假时长'],
    [{ length: lengthOf('1000.0d') }, {}, '请假时长格式不对,请核对规则'],
    [{ length: lengthOf('3.0d', '1.100') }, {}, '不计时长格式不对,请核对规则'],
    [{ num: '0', teach: '许' }, {}, '调课缺少课时信息'],
    [{ num: '2' }, {}, '调课缺少老师信息'],
    [{ class_id: '' }, {}, '班级不能为空'],
    [{}, { leaveclass: 2 }, '部门不能为空'],
  ])('is refused with %o %o', (values, draft, fault) => expect(request(values, draft)).toBe(fault))

  it("adds the own school's dormitory keeper for a dormitory, or drops the number", () => {
    const ccer = JSON.stringify([FATHER, { id: '19', name: '方' }].map((entry) => ({ ...entry, result: 0 })))
    expect(request({ dorm: '302' })).toMatchObject({ dorm: '302', ccer })
    expect(request({ dorm: '302' }, { sendList: [] })).not.toHaveProperty('dorm')
    enterSchool({ sender: [] })
    expect(request({ dorm: '302' })).not.toHaveProperty('dorm')
  })
})

describe('an edit', () => {
  function edited(record: LeaveRecord, values: Partial<Draft['formData']> = {}) {
    const loaded = getItemData({ id: 4, leaveclass: 2, depart_id: 3, duration: '1.2.30d', ...record })
    return leaveRequest({
      ...storedParties(loaded, { sendList: [] }),
      loaded,
      annexList: [],
      formData: { ...leaveForm(loaded), ...values },
    })
  }

  it('sends untouched lengths back as they came', () => {
    expect(edited({ durationno: '0.10' })).toMatchObject({ id: 4, duration: '1.2.30d', durationno: '0.10' })
    expect(edited({ duration: '0.5d' })).toMatchObject({ duration: '0.5d' })
  })

  it('clears the last attachment and the not-counted part', () => {
    const stored = { annex: 'image|/a.png|5|', durationno: '1.0' }
    const cleared = edited(stored, { length: lengthOf('1.0d') })
    expect(cleared).toMatchObject({ annex: '', durationno: '' })
  })

  it('puts the temperature before the reports', () => {
    expect(edited({ temperature: ',5|37.1' }, { temperature: '37.5' })).toMatchObject({
      temperature: '37.5,5|37.1',
    })
  })
})

describe('an extension', () => {
  const leave = getItemData({
    id: 4,
    duration: '1.0d',
    temperature: '38',
    duration2: '2.4d',
    durationno2: '1.0',
  })

  it('starts from the stored one, and clears its not-counted part at 0', () => {
    const form = extensionForm(leave)
    expect(textOfLength(form.length)).toBe('2天4时，不计时长1天')
    const changes = { length: lengthOf('2.4h'), temperature: '37.5' }
    expect(extensionRequest(leave, { ...form, ...changes }, [])).toMatchObject({
      duration: '1.0',
      duration2: '2.4h',
      durationno2: '',
      temperature: expect.stringMatching(/^38,\d{10}\|37\.5$/),
    })
    expect(extensionRequest(leave, extensionForm(), [])).toBe('未设置续假时长')
  })

  it('is what an adjustment changes', () => {
    expect(adjustment(leave, '2026-03-02 08:00', [0, 0])).toEqual({
      id: 4,
      start_time: '',
      durationno: '',
      approver2: [],
    })
    expect(adjustedFields(leave, { end_time: 5, end_time2: 9, back_time: '' })).toEqual({
      durationno2: 0,
      end_time2: 9,
    })
  })
})
