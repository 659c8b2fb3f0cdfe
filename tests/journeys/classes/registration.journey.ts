import { expect } from 'vitest'
import { withCheckDigit } from '../../../service/classes/students.ts'
import { classCode, memberById, studentsOf, type School } from '../../../service/core/index.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { holdRequests, loseReply, requestFails } from '../network.ts'
import type { Phone } from '../phone.ts'
import { scan } from '../scanning.ts'
import { answerDialog } from '../steps.ts'
import { photo } from './photo.ts'

const HEADED = 14
const FORM = `/pages_teach/classes/stureg?classcode=${classCode(HEADED)}`
const [FIRST, SECOND, THIRD] = ['001', '002', '003'].map((end) => withCheckDigit(`11010120140305${end}`))

const field = ({ page }: Phone, hint: string, at = 0) => page.getByPlaceholder(hint).nth(at)

async function fillIn(phone: Phone, name: string, idcard: string, father?: string, mobile = '') {
  await phone.type('请输入学生姓名', name)
  await phone.type('请输入学生身份证', idcard)
  if (!father) return
  await phone.type('请输入监护人姓名', father)
  await phone.type('监护人关系', '父亲')
  await phone.type('请输入监护人电话', mobile)
}

async function takePhoto(phone: Phone) {
  await phone.tap('上传图像')
  await phone.pickFile('相册', photo)
  await phone.page.locator('.photo-cell img[src*="/uploads/"]').waitFor()
}

/** The newest students: name, ID number, whether there is a photo, and the guardians. */
const newest = (school: School, count: number) =>
  school.members
    .filter(({ uniquecode }) => uniquecode.startsWith('stu'))
    .slice(-count)
    .map(({ uniquecode, name, background, firstparent, secondparent }) => {
      const guardians = [firstparent, secondparent].map((id) => memberById(school, id))
      return [
        ...[name, school.classTools.students.get(uniquecode)?.idcard, Boolean(background)],
        ...guardians.flatMap((guardian) => (guardian ? `${guardian.name} ${guardian.mobile}` : [])),
      ]
    })

journey('a teacher registers one student after another on a bad line', async ({ phone, school }) => {
  await comeBackAs(phone, 'teacher', FORM)
  let release = await holdRequests(phone.page, '/Unit.ClassMember/getStuinfo')
  await fillIn(phone, '何志远', FIRST, '何立', '13912340001')
  await phone.tap('注册')
  // The form is locked from the tap on, or the next student's name would be sent.
  const typing = phone.type('请输入学生姓名', '温以宁')
  release()
  await typing
  await phone.sees('何志远，学生：已经加入班级，监护人：何立')
  expect(await field(phone, '请输入监护人姓名').inputValue()).toBe('')

  await takePhoto(phone)
  await fillIn(phone, '温以宁', FIRST)
  await phone.tap('注册')
  await answerDialog(phone, '这是何志远的身份证号，打开何志远的登记？', '取消')
  await fillIn(phone, '温以宁', SECOND, '温良', '13912340002')
  // The form suggests the last family's number.
  await phone.type('请输入监护人电话', '')
  await phone.tap('13912340001')
  await phone.tap('注册')
  await phone.sees('该手机号已登记在另一位家长名下')
  await phone.type('请输入监护人电话', '13912340002')
  await loseReply(phone, '/Unit.ClassMember/reg')
  const isLost = requestFails(phone, '/Unit.ClassMember/reg')
  await phone.tap('注册')
  await isLost
  await phone.tap('注册')
  await phone.sees('温以宁，学生：已经加入班级，监护人：温良')

  release = await holdRequests(phone.page, '/Unit.ClassMember/getStuinfo')
  await fillIn(phone, '何志远', FIRST)
  await phone.type('请输入监护人姓名', '温')
  release()
  await phone.sees('何志远已注册，请核对')
  // Whoever is still typing doesn't change the guardian who appears in the field.
  await phone.page.keyboard.type('良')
  expect(await field(phone, '请输入监护人姓名').inputValue()).toBe('何立')
  await phone.tap('更正姓名')
  await phone.type('请输入学生姓名', '何知远')
  await phone.tap('登记另一个学生')
  await phone.sees('未提交,是否切换?')
  await phone.tap('取消')
  await phone.tap('更改')
  await phone.sees('将何志远更名为何知远？')
  await phone.tap('确定')
  await phone.sees('何知远，学生：已经加入班级，监护人：何立')
  expect(newest(school.school, 2)).toEqual([
    ['何知远', FIRST, false, '何立 13912340001'],
    ['温以宁', SECOND, true, '温良 13912340002'],
  ])
})

journey('a visitor registers three children', async ({ phone, school }) => {
  phone.edition = 'parents'
  await phone.open()
  await scan(phone, `act=add&code=${classCode(HEADED)}`)
  await phone.sees('拨打电话')
  await fillIn(phone, '何知远', FIRST, '何立', '13912340001')
  await field(phone, '请输入监护人姓名', 1).fill('王芳')
  await field(phone, '监护人关系', 1).fill('母亲')
  await field(phone, '请输入监护人电话', 1).fill('13912340002')
  await phone.tap('注册')
  await phone.sees('学生：加入班级审核中')

  await phone.tap('登记另一个学生')
  await takePhoto(phone)
  await fillIn(phone, '何知行', SECOND)
  await phone.type('请输入监护人电话', '13912340009')
  await phone.type('请输入监护人电话', '13912340001')
  await phone.tap('注册')
  await phone.sees('学生：加入班级审核中')

  await phone.tap('登记另一个学生')
  await fillIn(phone, '何知微', THIRD)
  await phone.tap('注册')
  await phone.sees('学生：加入班级审核中')
  const parents = ['何立 13912340001', '王芳 13912340002']
  expect(newest(school.school, 3)).toEqual([
    ['何知远', FIRST, false, ...parents],
    ['何知行', SECOND, true, ...parents],
    ['何知微', THIRD, false, ...parents],
  ])
})

journey('a registration survives a wrong name and a step back', async ({ phone, school }) => {
  const register = () => phone.open(FORM)
  const value = (hint: string) => field(phone, hint).inputValue()
  const classmate = studentsOf(school.school, HEADED)[0]!
  const { idcard } = school.school.classTools.students.get(classmate.uniquecode)!
  await phone.open()
  await phone.sees('青禾实验学校')
  await register()
  await phone.type('请输入学生姓名', '何知远')
  await phone.type('请输入监护人电话', '13912340001')
  await phone.type('请输入学生身份证', idcard)
  await phone.page.getByPlaceholder('请输入学生身份证').blur()
  await phone.sees('姓名与身份证号不匹配')
  expect(await value('请输入监护人电话')).toBe('13912340001')

  await phone.back()
  await phone.seesNo('班级学生注册')
  await register()
  await phone.sees('已恢复上次未提交的内容')
  expect(await value('请输入学生姓名')).toBe('何知远')
  expect(await value('请输入学生身份证')).toBe('')

  // What is typed about a registered student comes back with that student alone.
  const lookUp = async () => {
    await phone.type('请输入学生姓名', classmate.name)
    await phone.type('请输入学生身份证', idcard)
    await phone.page.getByPlaceholder('请输入学生身份证').blur()
    await phone.sees('学生：已经加入班级')
  }
  await phone.tap('不要了')
  await lookUp()
  expect(await value('请输入监护人电话')).not.toBe('13912340001')
  await phone.type('请输入监护人电话', '13912340002')
  await phone.back()
  await phone.seesNo('班级学生注册')
  await register()
  await phone.sees('学生：未申请加入班级')
  expect(await value('请输入监护人电话')).toBe('')
  await lookUp()
  expect(await value('请输入监护人电话')).toBe('13912340002')
})
