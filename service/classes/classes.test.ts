import { describe, expect, test } from 'vitest'
import { classCode, currentSemester, guardiansOf, studentsOf, zipOf } from '../core/index.ts'
import { useService } from '../core/testing.ts'
import type { Json } from '../core/testing.ts'
import { COLUMNS, TEMPLATE } from './import.ts'
import { fileOf, guardianFields, PARENT_PASSWORD } from './students.ts'
import { readWorkbook, workbookOf } from './workbook.ts'

const demo = useService('2026-03-02 08:00')
const [HEADED, TAUGHT, EMPTY] = [14, 15, 18]
const IDCARD = '11010519491231002X'
const CLASS = '/Unit.SchoolClass'
const MEMBER = '/Unit.ClassMember'

const classesOf = async (account: string): Promise<Json[]> =>
  (await demo.as(account).get(`${CLASS}/getClasses`)).data.rows
const membersOf = async (account: string, class_id: number, flag: string): Promise<Json[]> =>
  (await demo.as(account).get(`${CLASS}/getClassmems`, { class_id, flag })).data

test('lists hold requests and unapproved classes; a parent sees only the own children', async () => {
  const states = (await classesOf('teacher')).map((row) => [row.status, row.classmemstatus, !!row.tmppwd])
  expect(states).toEqual([
    [1, -1, false],
    [1, 1, true],
    [1, 1, true],
    [1, 0, false],
    [-1, '', true],
  ])
  const son = demo.member('student').uniquecode
  const waiting = (await classesOf('parent')).find(({ id }) => id === TAUGHT)
  expect(waiting).toMatchObject({ classmemid: 1, classmemstatus: -1, waites: [son], stues: [] })
  expect(await membersOf('parent', HEADED, 'stu')).toMatchObject([{ uniquecode: son }])
  expect((await membersOf('student', HEADED, 'stu')).filter((row) => row.first_mobile)).toHaveLength(1)
})

test('the people of a class that moves up teach and learn in its next grade', async () => {
  const teacher = demo.as('teacher')
  const { uniquecode } = demo.member('teacher')
  const ownGrades = async () => {
    const { data } = await teacher.get('/Chat/getMsgList')
    return data.contact.mems.find((card: Json) => card.fromid === uniquecode).grade_ids
  }
  const moveUp = async (id: number) => {
    const { class_name, depart_id, headercode } = demo.school.classes.find((row) => row.id === id)!
    const fields = { id, class_name, depart_id, grade_id: 9, year: '2026-2027' }
    expect((await demo.as(headercode).post(`${CLASS}/add`, fields)).status).toBe(200)
  }
  await moveUp(HEADED)
  expect(await ownGrades()).toBe('8,9')
  expect(demo.member('student').grade_ids).toBe('9')
  await moveUp(TAUGHT)
  expect(await ownGrades()).toBe('9')
})

test('rights come from the token, whatever code is sent', async () => {
  const [own, classmate] = await membersOf('teacher', HEADED, 'stu')
  const [applicant] = await membersOf('teacher', HEADED, 'wait')
  const colleague = (await membersOf('teacher', HEADED, 'teach')).find(
    (row) => row.mem_id === demo.member('colleague').mem_id,
  )
  const memcode = demo.member('teacher').uniquecode
  const attempts: [string, string, object][] = [
    ['colleague', `${CLASS}/delete`, { ids: HEADED }],
    ['colleague', `${CLASS}/setTemppwd`, { id: HEADED }],
    ['colleague', `${MEMBER}/verify`, { id: applicant.id, status: 1 }],
    ['colleague', `${MEMBER}/delete`, { ids: own.id }],
    ['colleague', `${MEMBER}/clear`, { ids: HEADED, act: 'stu' }],
    ['colleague', `${MEMBER}/setRole`, { id: colleague.id, role: 5, note: '英语' }],
    ['colleague', `${MEMBER}/noJoin`, { classid: HEADED }],
    ['colleague', '/Electronic.Countday/delete', { ids: 1 }],
    ['student', `${MEMBER}/modGuarder`, { id: own.id }],
    ['student', `${MEMBER}/modGuarder`, { id: classmate.id }],
    ['parent', `${MEMBER}/modGuarder`, { id: classmate.id }],
    ['admin', `${CLASS}/add`, { grade_id: 8, class_name: 9, year: '2025-2026' }],
    ['teacher', '/Unit.Enroll/setting', { enrollstart: '2026-03-01', enrollend: '2026-03-09' }],
  ]
  for (const [account, path, fields] of attempts)
    expect((await demo.as(account).post(path, { ...fields, memcode })).status, path).toBe(400)
})

test('a batch adds, changes and removes teachers, and the head teacher follows', async () => {
  const teacher = await demo.connect('teacher')
  const [head] = await membersOf('admin', EMPTY, 'teachall')
  const row = { teachid: demo.member('teacher').mem_id, note: '历史', role: 5 }
  const save = (...rows: object[]) =>
    demo.as('admin').post(`${MEMBER}/batchAdd`, { class_id: EMPTY, datas: JSON.stringify(rows) })
  expect((await save({ id: head.id, delete: 1 }, { ...row, teachid: 1 })).msg).toBe('教师不存在')
  expect((await save({ id: head.id, delete: 1 }, row)).data).toEqual({ add: 1, update: 0, delete: 1 })
  expect(await teacher.hears('cmdMessage')).toBe('contact')
  expect((await classesOf('teacher')).find(({ id }) => id === EMPTY)).toMatchObject({
    header: row.teachid,
    teachnum: 1,
  })
})

test('whoever deletes the account leaves the classes to others', async () => {
  const remove = async (account: string) => {
    const { mem_id } = demo.member(account)
    expect((await demo.as(account).post('/Unit.Member/delete', { mem_ids: mem_id })).status).toBe(200)
  }
  await remove('teacher')
  const { mem_id, uniquecode } = demo.member('admin')
  const headed = demo.school.classes.find(({ id }) => id === HEADED)!
  expect(headed).toMatchObject({ header: 0, headers: [], masterid: mem_id, mastercode: uniquecode })
  const successor = { teachid: demo.member('leader').mem_id, note: '语文', role: 5 }
  await demo.as('admin').post(`${MEMBER}/batchAdd`, { class_id: HEADED, datas: JSON.stringify([successor]) })
  expect(headed.header).toBe(successor.teachid)

  const { stunum } = headed
  const { name } = demo.member('student')
  const { idcard } = fileOf(demo.school, demo.member('student'))
  await remove('student')
  expect(headed.stunum).toBe(stunum - 1)
  const again = { classcode: classCode(HEADED), name, idcard, name1: '陆嘉树', mobile1: '13912340001' }
  const register = async () => (await demo.as('leader').post(`${MEMBER}/reg`, again)).data.id
  expect(await register()).toBe(await register())
})

test('a loss report takes whole numbers up to the size of the class', async () => {
  const size = studentsOf(demo.school, HEADED).length
  const report = (outs: unknown) =>
    demo
      .as('teacher')
      .post(`${CLASS}/studentOut`, { classcode: classCode(HEADED), datetime: '2026-03-02', outs })
  const answers = [await report(2.5), await report(size + 1), await report(size)]
  expect(answers.map(({ status }) => status)).toEqual([400, 400, 200])
  const { headercode } = demo.school.classes.find(({ id }) => id === EMPTY)!
  const fields = { classcode: classCode(EMPTY), datetime: '2026-03-02', outs: 1 }
  expect((await demo.as(headercode).post(`${CLASS}/studentOut`, fields)).msg).toBe('班级还没有学生')
})

test('whoever registered as a teacher searches the school’s classes', async () => {
  const query = { grade_id: 8, joincode: demo.member('newcomer').uniquecode }
  const found = async () => (await demo.as('newcomer').get(`${CLASS}/getClasses`, query)).data.rows
  expect(await found()).toEqual([])
  Object.assign(demo.member('newcomer'), { applied_id: demo.member('teacher').school_id })
  expect(await found()).toContainEqual(expect.objectContaining({ uniquecode: classCode(HEADED) }))
})

test('a class takes in a teacher from outside, who publishes to it and nothing more', async () => {
  const { uniquecode } = demo.member('newcomer')
  const newcomer = demo.as('newcomer')
  const request = { classcodes: classCode(HEADED), note: '语文' }
  const asHead = await newcomer.post(`${MEMBER}/joinClass`, { ...request, codes: classCode(HEADED) })
  expect(asHead.msg).toBe('非本校教职工不能担任班主任')
  await newcomer.post(`${MEMBER}/joinClass`, request)
  const applicant = (await membersOf('teacher', HEADED, 'wait')).find((row) => row.uniquecode === uniquecode)!
  await demo.as('teacher').post(`${MEMBER}/verify`, { id: applicant.id, status: 1 })

  const { contact } = (await newcomer.get('/Chat/getMsgList')).data
  expect(contact.mems).toMatchObject([{ uniquecode, classes: [{ class_id: HEADED }] }])
  expect(contact.classes).toMatchObject([{ id: HEADED }])

  const times = { starttime: '2026-03-02 07:00', endtime: '2026-03-03 20:00' }
  const task = { ...times, type: 1, title: '朗读', content: '朗读课文', subjectid: 1, classids: HEADED }
  const { data: id } = await newcomer.post('/Course.Homework/add', task)
  const idsFor = async (account: string) =>
    (
      await demo.as(account).get('/Course.Homework/index', { memcode: demo.member('student').uniquecode })
    ).data.rows.map((row: Json) => row.id)
  expect([await idsFor('student'), await idsFor('newcomer')]).toEqual([
    expect.arrayContaining([id]),
    expect.arrayContaining([id]),
  ])
  const notice = { ...times, type: 0, title: '带书', classids: HEADED }
  for (const type of [0, 3]) await newcomer.post('/Electronic.ClassNotice/add', { ...notice, type })
  // The app requests a single type for people without a school, but their form creates another one.
  const { rows } = (await newcomer.get('/Electronic.ClassNotice/index', { type: 0 })).data
  expect(rows).toMatchObject([{ type: 3 }, { type: 0 }])
  const day = { type: 0, title: '期中考试', endtime: '2026-04-20', classids: HEADED }
  expect((await newcomer.post('/Electronic.Countday/add', day)).status).toBe(200)
  for (const [path, fields] of [
    ['/Course.Homework/add', { ...task, classids: TAUGHT }],
    ['/Course.Homework/add', { ...task, type: 2, classids: '', gradeid: 8 }],
    ['/Electronic.ClassNotice/add', { ...notice, classids: TAUGHT }],
  ] as const)
    expect((await newcomer.post(path, fields)).status, path).toBe(400)
})

/** The refusal of a number that belongs to another family. */
const OTHERS = '该手机号已登记在另一位家长名下，请核对姓名和电话'

describe('registration', () => {
  const classcode = classCode(HEADED)
  const form = {
    classcode,
    name: '何知远',
    idcard: IDCARD,
    name1: '何立',
    relation1: '父亲',
    mobile1: '13912340001',
  }
  const lookUp = (id: string, name: string) => demo.as().get(`${MEMBER}/getStuinfo`, { classcode, id, name })

  const register = (fields = {}, account = '') =>
    demo.as(account).post(`${MEMBER}/reg`, { ...form, ...fields })
  const decide = async (status: number) => {
    const [{ id }] = (await membersOf('teacher', HEADED, 'wait')).filter(({ name }) => name === form.name)
    expect((await demo.as('teacher').post(`${MEMBER}/verify`, { id, status })).status).toBe(200)
  }
  const contactsOf = async (account: string) =>
    (await demo.as(account).get('/Chat/getMsgList')).data.contact as Json

  test('opens a parent’s account, and resets no password', async () => {
    expect((await lookUp(IDCARD, '何知远')).data).toMatchObject({ id: '', status: -1, classmemstatus: -2 })
    const { mobile } = demo.member('parent')
    expect((await register({ name2: '别人', mobile2: mobile })).data).toMatchObject({ classmemstatus: -1 })
    expect((await demo.signIn(form.mobile1, { pwd: PARENT_PASSWORD })).data.reg).toMatchObject([
      { name: '何知远' },
    ])
    expect((await demo.signIn(mobile, { pwd: PARENT_PASSWORD })).status).toBe(400)
  })

  test('leads from an invented child to nobody: not to its pupils, nor to the owner of a number', async () => {
    const { name, mobile } = demo.member('parent')
    const stranger = { name2: '别人', relation2: '父亲', mobile2: mobile }
    const { data } = await register(stranger)
    const { uniquecode: parent } = demo.school.members.find((member) => member.mobile === form.mobile1)!
    const replies = [
      data,
      (await register(stranger, parent)).data,
      (await lookUp(IDCARD, form.name)).data,
      await contactsOf(parent),
      await contactsOf(data.uniquecode),
    ]
    expect(JSON.stringify(replies)).not.toContain(name)
    expect(demo.member('parent').name).toBe(name)

    const write = async (from: string, id: string) => {
      const mine = { id: from, msg: 1, content: '你好' }
      return (await demo.as(from).post('/Chat/chatMessage', { mine, to: { id } })).msg
    }
    const pupil = demo.member('student').uniquecode
    expect(await write(parent, pupil)).toBe('不能给对方发送消息')
    expect((await contactsOf('parent')).stumem).toContainEqual(
      expect.objectContaining({ username: form.name }),
    )
    await decide(0)
    expect(await write(parent, pupil)).toBe('不能给对方发送消息')
    expect((await contactsOf('parent')).stumem).not.toContainEqual(
      expect.objectContaining({ username: form.name }),
    )
  })

  test('tells the family of a refusal, until the class decides anew', async () => {
    const { name, mobile } = demo.member('teacher')
    const content = `何知远加入七年级1班的申请未通过，请联系班主任${name}${mobile}`
    for (const [decision, expected] of [
      [0, [{ content }]],
      [0, [{ content }]],
      [1, []],
    ] as const) {
      const { uniquecode } = (await register()).data
      await decide(decision)
      const [father] = guardiansOf(demo.school, [demo.member(uniquecode)])
      expect(await demo.pending(father.uniquecode)).toMatchObject(expected)
    }
  })

  test('gives no child to another family whose number a teacher has typed, nor stores anything', async () => {
    const { mobile, name } = demo.member('parent')
    const { length } = demo.school.members
    expect((await register({ mobile1: mobile }, 'teacher')).msg).toBe(OTHERS)
    expect((await register({ name2: '何母', mobile2: mobile }, 'teacher')).msg).toBe(OTHERS)
    expect(demo.school.members).toHaveLength(length)
    expect((await register({ name1: name, mobile1: mobile }, 'teacher')).status).toBe(200)
  })

  test('opens no second account for a parent who gives another number', async () => {
    const { name } = demo.member('parent')
    const { length } = demo.school.members
    expect((await register({ name1: name }, 'parent')).msg).toBe(
      `手机号需${name}本人更改：我的->头像->更换手机号`,
    )
    expect(demo.school.members).toHaveLength(length)
    expect((await register({ name1: name })).status).toBe(200)
  })

  test('leaves the child to a guardian who has changed the number since', async () => {
    const { uniquecode } = (await register()).data
    const [father] = guardiansOf(demo.school, [demo.member(uniquecode)])
    father.mobile = '13912340002'
    const mother = { name2: '温良', relation2: '母亲', mobile2: '13912340003' }
    expect((await register(mother, father.uniquecode)).data.first_mobile).toBe('13912340002')
    expect(guardiansOf(demo.school, [demo.member(uniquecode)])).toMatchObject([
      { mem_id: father.mem_id, mobile: '13912340002' },
      { name: '温良' },
    ])
  })

  test('takes the child and new guardians into the school with the first class', async () => {
    const { uniquecode } = (await register()).data
    await decide(1)
    const [father] = guardiansOf(demo.school, [demo.member(uniquecode)])
    const { school_id, schoolcode } = demo.member('student')
    for (const person of [demo.member(uniquecode), father])
      expect(person).toMatchObject({ school_id, schoolcode })
  })

  test('leads a family that was removed from its only class to no other family', async () => {
    const classmate = demo.school.members.find(
      ({ classes, uniquecode }) =>
        classes.some(({ class_id }) => class_id === HEADED) &&
        uniquecode.startsWith('stu') &&
        uniquecode !== demo.member('student').uniquecode,
    )!
    const { data: joined } = await register({}, 'teacher')
    const [father] = guardiansOf(demo.school, [demo.member(joined.uniquecode)])
    const write = async (id: string) => {
      const mine = { id: father.uniquecode, msg: 1, content: '你好' }
      return (await demo.as(father.uniquecode).post('/Chat/chatMessage', { mine, to: { id } })).status
    }
    const receivers = [classmate, demo.member('teacher'), demo.member(joined.uniquecode)]
    const answers = () => Promise.all(receivers.map(({ uniquecode }) => write(uniquecode)))
    expect(await answers()).toEqual([200, 200, 200])
    const [{ id }] = (await membersOf('teacher', HEADED, 'stu')).filter(({ name }) => name === form.name)
    await demo.as('teacher').post(`${MEMBER}/delete`, { ids: id })
    expect(await answers()).toEqual([400, 200, 200])
  })

  test('asks the heads of both classes about a pupil only while the pupil is in both', async () => {
    const { headercode } = demo.school.classes.find(({ id }) => id === TAUGHT)!
    await register({}, 'teacher')
    await register({ classcode: classCode(TAUGHT) }, headercode)
    const asked = async () => {
      const lists = [await demo.pending('teacher'), await demo.pending(headercode)]
      return lists.map((rows) => rows.filter(({ title }) => title === '学生在两个班级').length)
    }
    expect(await asked()).toEqual([1, 1])
    const [{ id }] = (await membersOf('teacher', HEADED, 'stu')).filter(({ name }) => name === form.name)
    await demo.as('teacher').post(`${MEMBER}/delete`, { ids: id })
    expect(await asked()).toEqual([0, 0])
  })

  test('lets nobody in by a guest’s word, though a class lacks its head teacher', async () => {
    const headless = demo.school.classes.find(({ header }) => !header)!
    const guest = await demo.as().get('/Unit.Member/pwdLogin', { guest: 1 })
    expect(guest.data.reg).toEqual([])
    const response = await fetch(`${demo.running.url}/api${MEMBER}/reg`, {
      method: 'POST',
      headers: { authorization: guest.token! },
      body: JSON.stringify({ ...form, classcode: headless.fromid }),
    })
    expect((await response.json()).data.classmemstatus).toBe(-1)
  })

  test('leaves a pupil the own guardians', async () => {
    const student = demo.member('student')
    const known = guardianFields(demo.school, student)
    const same = {
      ...{ name: student.name, idcard: fileOf(demo.school, student).idcard },
      ...{ name1: known.first_name, relation1: known.first_relation, mobile1: known.first_mobile },
      ...{ name2: known.second_name, relation2: known.second_relation, mobile2: known.second_mobile },
    }
    for (const change of [{ mobile1: form.mobile1 }, { name1: '别人' }, { name2: '', mobile2: '' }])
      expect((await register({ ...same, ...change }, 'student')).msg).toContain('不能更改监护人')
    expect((await register(same, 'student')).status).toBe(200)
    expect(guardianFields(demo.school, student)).toEqual(known)
  })

  test('tells a stranger nothing without name and number, and leaves the guardians alone', async () => {
    const student = demo.member('student')
    const { idcard } = fileOf(demo.school, student)
    expect((await lookUp(idcard, '陆')).status).toBe(400)
    expect((await lookUp(student.uniquecode, student.name)).status).toBe(400)
    expect((await lookUp(idcard, student.name)).data).toMatchObject({ id: student.mem_id, classmemstatus: 1 })
    expect((await demo.as().post(`${MEMBER}/reg`, { ...form, idcard, name: student.name })).status).toBe(400)
  })

  test('says what a stranger’s form doesn’t change, and changes it for the class that lets the child in', async () => {
    const student = demo.member('student')
    const {
      first_name: name1,
      first_relation: relation1,
      first_mobile: mobile1,
    } = guardianFields(demo.school, student)
    const {
      second_name: name2,
      second_relation: relation2,
      second_mobile: mobile2,
    } = guardianFields(demo.school, student)
    const { idcard } = fileOf(demo.school, student)
    const same = { name: student.name, idcard, name1, relation1, mobile1, name2, relation2, mobile2 }
    const other = { ...same, relation1: '叔叔', yearmonth: '201909' }
    expect((await register(same)).msg).toBe('保存成功')
    expect(await register(other)).toMatchObject({
      status: 400,
      msg: '监护人信息、入学年月未更改，请监护人登录后更改',
    })
    const elsewhere = { ...other, classcode: classCode(EMPTY) }
    expect((await register(elsewhere)).msg).toBe(
      '注册成功，等待班级审核。监护人信息、入学年月未更改，请监护人登录后更改',
    )
    expect(student.first_relation).toBe(relation1)
    const { headercode } = demo.school.classes.find(({ id }) => id === EMPTY)!
    expect((await register(elsewhere, headercode)).msg).toBe('保存成功')
    expect([student.first_relation, fileOf(demo.school, student).yearmonth]).toEqual(['叔叔', '201909'])
  })
})

describe('the guardians of a pupil', () => {
  const FREE = ['13912340011', '13912340012']
  const pupil = () => demo.member('student')
  const known = () => guardianFields(demo.school, pupil())
  const place = () => pupil().classes.find(({ class_id }) => class_id === HEADED)!
  const change = (account: string, fields: object) =>
    demo.as(account).post(`${MEMBER}/modGuarder`, { id: place().id, ...known(), ...fields })

  test('keep the child when their number is corrected', async () => {
    const father = demo.member('parent')
    const before = known()
    for (const account of ['parent', 'teacher'])
      expect((await change(account, { first_mobile: FREE[0] })).msg).toBe(
        `手机号需${father.name}本人更改：我的->头像->更换手机号`,
      )
    const refused = { second_name: '陆奶奶', second_mobile: FREE[1], first_mobile: FREE[0] }
    expect((await change('parent', refused)).status).toBe(400)
    expect(known()).toEqual(before)

    // Nobody has signed in to a new account yet, so its number may still be a mistake.
    const grandmother = { second_name: '陆奶奶', second_relation: '奶奶' }
    expect((await change('parent', { ...grandmother, second_mobile: FREE[0] })).msg).toContain('忘记密码')
    const { secondparent } = pupil()
    expect((await change('colleague', { second_mobile: FREE[1] })).status).toBe(200)
    expect(pupil().secondparent).toBe(secondparent)
    expect((await demo.signIn(FREE[1], { pwd: PARENT_PASSWORD })).data.mem_id).toBe(secondparent)
    expect((await demo.signIn(FREE[0])).msg).toBe('账号不存在')
  })

  test('leave the account of a stranger whose number was typed by mistake', async () => {
    const [stranger] = guardiansOf(demo.school, studentsOf(demo.school, TAUGHT))
    const { name, mobile } = stranger
    const mistyped = { second_name: '陆奶奶', second_mobile: mobile }
    expect((await change('teacher', mistyped)).msg).toBe(OTHERS)
    expect((await change('parent', mistyped)).status).toBe(200)
    expect(pupil().secondparent).toBe(stranger.mem_id)
    await change('teacher', { second_name: '陆奶奶', second_mobile: FREE[0] })
    expect(stranger).toMatchObject({ name, mobile })
    expect(known()).toMatchObject({ second_name: '陆奶奶', second_mobile: FREE[0] })
  })

  test('have a number each', async () => {
    const before = known()
    expect((await change('parent', { second_mobile: before.first_mobile })).msg).toBe(
      '两位监护人的手机号不能相同',
    )
    expect(known()).toEqual(before)
  })

  test('are changed by teachers of the classes that the pupil has joined, not of those applied for', async () => {
    const { headercode } = demo.school.classes.find(({ id }) => id === EMPTY)!
    const id = 90001
    const { uniquecode, name } = pupil()
    demo.school.registrations.push({ id, uniquecode, name, class_id: EMPTY, role: 9, note: '', status: -1 })
    const fields = { id, first_relation: '叔叔' }
    expect((await change(headercode, fields)).msg).toBe('无权修改该学生的监护人')
    expect((await change('colleague', fields)).status).toBe(200)
  })
})

describe('a pupil who is in two classes now', () => {
  const entry = () => {
    const { name } = demo.member('student')
    const { idcard } = fileOf(demo.school, demo.member('student'))
    const guardian = { name1: demo.member('parent').name, mobile1: demo.member('parent').mobile }
    return { classcode: classCode(EMPTY), name, idcard, ...guardian }
  }
  const imported = async () => {
    const { name, idcard } = entry()
    const bytes = new Uint8Array(workbookOf([COLUMNS, [name, idcard]]))
    const { url } = await demo.as('admin').upload('名单.xlsx', bytes)
    return demo.as('admin').post(`${MEMBER}/import`, { id: EMPTY, url, act: 'upload', index: 1 })
  }
  const entered = () => demo.as('admin').post(`${MEMBER}/reg`, entry())
  const approved = async () => {
    await demo.as('parent').post(`${MEMBER}/reg`, entry())
    const { id } = demo.school.registrations.find(({ class_id }) => class_id === EMPTY)!
    return demo.as('admin').post(`${MEMBER}/verify`, { id, status: 1 })
  }

  test.each([
    ['imported', imported],
    ['entered by hand', entered],
    ['approved', approved],
  ])('%s, is told to both head teachers', async (_how, join) => {
    const teacher = await demo.connect('teacher')
    expect((await join()).status).toBe(200)
    const content = '陆子墨已在七年级1班，又加入一年级1班，请核对。'
    expect(await teacher.hears('notice')).toMatchObject({ content })
    const receivers = demo.school.notices.filter((notice) => notice.content === content)
    const { headercode } = demo.school.classes.find(({ id }) => id === EMPTY)!
    expect(receivers.map(({ receive }) => receive)).toEqual([demo.member('teacher').uniquecode, headercode])
  })

  test('whose name is the same tells their school years', async () => {
    const [former, next] = [HEADED, EMPTY].map((id) => demo.school.classes.find((row) => row.id === id)!)
    Object.assign(next, { classname: former.classname, year: '2026-2027' })
    await entered()
    expect(demo.school.notices.at(-1)?.content).toBe(
      '陆子墨已在七年级1班(2025-2026)，又加入七年级1班(2026-2027)，请核对。',
    )
  })
})

describe('import', () => {
  const importer = async (bytes: Buffer, account = 'admin', id = EMPTY) => {
    const { url } = await demo.as(account).upload('名单.xlsx', new Uint8Array(bytes))
    return (act: string, index = 0) => demo.as(account).post(`${MEMBER}/import`, { id, url, act, index })
  }

  test('takes one row a page, until nothing is left', async () => {
    const send = await importer(workbookOf([COLUMNS, ['何知远', IDCARD], [], ['温以宁', '', 'G123']]))
    expect((await send('check')).data).toBe(2)
    expect(await send('upload', 2)).toMatchObject({ status: 200, msg: { row: 4 } })
    await send('upload', 2)
    await send('upload', 1)
    expect((await send('upload', 1)).msg).toBe('完成上传')
    expect(studentsOf(demo.school, EMPTY)).toHaveLength(2)
  })

  test.each([false, true])(
    'finds a pupil by the 全国学籍号 alone, registered before: %s',
    async (isRegistered) => {
      const family = { name1: '何立', relation1: '父亲', mobile1: '13912340001' }
      const register = () =>
        demo
          .as()
          .post(`${MEMBER}/reg`, { classcode: classCode(EMPTY), name: '何知远', idcard: IDCARD, ...family })
      const send = await importer(workbookOf([COLUMNS, ['何知远', '', `G${IDCARD}`]]))
      if (isRegistered) await register()
      await send('upload', 1)
      expect((await register()).msg).toBe('保存成功')
      const named = demo.school.members.filter(({ name }) => name === '何知远')
      expect(named).toEqual(studentsOf(demo.school, EMPTY))
      expect(guardiansOf(demo.school, named)).toMatchObject([{ name: '何立' }])
    },
  )

  test('adds guardians to those who have none, and reports others', async () => {
    const row = ['何知远', IDCARD, '', '何立', '父亲', '13912340001']
    const send = async (...cells: string[]) => (await importer(workbookOf([COLUMNS, cells])))('upload', 1)
    await send(...row.slice(0, 2))
    expect(await send(...row)).toMatchObject({ status: 200, msg: { name: '何知远' } })
    const [{ uniquecode }] = studentsOf(demo.school, EMPTY)
    expect(guardianFields(demo.school, demo.member(uniquecode))).toMatchObject({
      first_name: '何立',
      first_mobile: '13912340001',
    })
    expect((await send(...row.with(3, '何力').with(4, '爸爸'))).msg).toBe('完成上传')
    expect((await send(...row.with(5, '13912340002'))).msg).toMatchObject({ error: '监护人未更改' })
    const others = await send('温以宁', '', 'G123', '温良', '父亲', '13912340001')
    expect(others.msg).toMatchObject({ error: OTHERS })
    expect(studentsOf(demo.school, EMPTY)).toHaveLength(1)

    const { name } = demo.member('student')
    const { idcard } = fileOf(demo.school, demo.member('student'))
    expect((await send(name, idcard, ...row.slice(2))).msg).toMatchObject({ error: '监护人未更改' })
    expect(studentsOf(demo.school, EMPTY)).toContain(demo.member('student'))
  })

  test.each([
    [HEADED, '陆子墨'],
    [11, '其他学生'],
  ])('an ID number from class %i belongs to %s for the head teacher of class 14', async (id, owner) => {
    const { idcard } = fileOf(demo.school, studentsOf(demo.school, id)[0])
    const send = await importer(workbookOf([COLUMNS, ['何知远', idcard]]), 'teacher', HEADED)
    expect((await send('upload', 1)).msg).toMatchObject({ error: `证件号已属于${owner}` })
  })

  test('names the reason for a damaged file', async () => {
    expect((await (await importer(Buffer.from('PK broken')))('check')).msg).toContain('损坏')
  })

  test('reads shared texts, runs and gaps as spreadsheet programs write them, and the template', async () => {
    const bytes = zipOf({
      'xl/sharedStrings.xml':
        '<sst><si><t/></si><si><r><t>A&amp;</t></r><r><t xml:space="preserve">&#x4E59; </t></r></si></sst>',
      'xl/worksheets/sheet1.xml':
        '<sheetData><row r="2"/><row r="3"><c r="A3" s="1"/><c r="B3" t="s"><v>1</v></c><c r="D3"><v>42</v></c></row></sheetData>',
    })
    expect(readWorkbook(bytes)).toEqual([
      {
        row: 3,
        cells: new Map([
          ['B', 'A&乙'],
          ['D', '42'],
        ]),
      },
    ])
    const template = await (await fetch(demo.running.url + TEMPLATE)).arrayBuffer()
    expect([...readWorkbook(new Uint8Array(template))[0].cells.values()]).toEqual(COLUMNS)
  })
})

test('a semester is saved once, and all come back', async () => {
  const term = { id: 0, year: '2026-2027', semester: 0, starttime: '2026-09-01', endtime: '2027-01-20' }
  await demo.as('teacher').post('/Unit.Semester/add', term)
  await demo.as('teacher').post('/Unit.Semester/add', term)
  expect((await demo.as('teacher').get('/Unit.Semester/index', { limit: 1 })).data.rows).toHaveLength(4)
})

test('a semester that has dates is changed by the head alone, overlaps no other, and counts until the next begins', async () => {
  const [running, past] = demo.school.semesters
  const save = async (account: string, fields: object) =>
    (await demo.as(account).post('/Unit.Semester/add', { ...running, ...fields })).msg
  const endtime = running.starttime + 60 * 86400
  expect(await save('teacher', { endtime })).toBe('学期时间已设置，请找校长或教务主任修改')
  expect(await save('admin', { starttime: past.endtime })).toMatch(`${past.year}学年`)
  expect(await save('admin', { endtime })).toBe('设置成功')
  demo.school.clock.set(endtime + 10 * 86400)
  expect(currentSemester(demo.school, running.school_id)).toBe(running)
  demo.school.clock.set(running.starttime - 1)
  expect(currentSemester(demo.school, running.school_id)).toBe(past)
})

test('a class sees its own countdowns, its grade’s and the school’s', async () => {
  const count = async (classid: number, flag = 1) =>
    (await demo.as('teacher').get('/Electronic.Countday/index', { classid, flag })).data.total
  expect([await count(HEADED), await count(TAUGHT), await count(EMPTY), await count(HEADED, 2)]).toEqual([
    5, 3, 2, 1,
  ])
})

test('a countdown keeps a class that its author no longer has', async () => {
  const { classes, uniquecode } = demo.member('teacher')
  const day = demo.school.classTools.countdays.find(
    ({ memcode, classids }) => memcode === uniquecode && classids,
  )!
  const save = async (classids: unknown) =>
    (await demo.as('teacher').post('/Electronic.Countday/update', { ...day, title: '家长开放日', classids }))
      .msg
  classes.splice(0, classes.length, ...classes.filter(({ class_id }) => class_id === TAUGHT))
  expect([await save(HEADED), await save(`${HEADED},${TAUGHT}`)]).toEqual(['修改成功', '修改成功'])
  expect(day).toMatchObject({ title: '家长开放日', classids: `${HEADED},${TAUGHT}` })
  expect(await save(EMPTY)).toBe('只能发布到自己的班级')
})
