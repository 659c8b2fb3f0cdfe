/*
 * Hands the timetable form to the shared form journeys: who uses it, how it is filled in and sent,
 * and where the service keeps its records.
 */
import { formJourneys, TYPED } from '../forms.ts'
import type { Phone } from '../phone.ts'

async function fill(phone: Phone) {
  await phone.page.getByRole('combobox', { name: '班级' }).click()
  await phone.page.getByRole('option', { name: '七年级2班' }).click()
  await phone.type('请输入课程标题', TYPED)
}

formJourneys([
  {
    name: 'a timetable',
    account: 'admin',
    other: 'teacher',
    address: '/pages_study/timetable/setting?act=add',
    fill,
    send: (phone) => phone.tap('确定'),
    files: { path: '/Course.Timetable/add', records: (school) => school.study.timetables },
  },
])
