import { expect, test } from 'vitest'
import { $base } from '@/config/base'
import { faultOf, getSubjectArr, labelOf, recordOf, subjectChoices } from './publish'

const form = { video: '/v/a.mp4', description: '单摆', subjectid: '3', label: 'a,b,,', groupname: '' }

test('the posted record keeps its cover and its state only while the video is the same', () => {
  const stored = { video: form.video, poster: '/own.jpg', status: 3 }
  const changed = { ...form, video: '/v/b.mp4' }
  expect(recordOf(form, stored)).toEqual({
    video: form.video,
    description: '单摆',
    groupname: '',
    poster: '/own.jpg',
    label: 'a,b,',
    subject_id: 3,
  })
  expect(recordOf(changed, stored)).toMatchObject({
    poster: `${$base.baseUrl}/uploads/screenshot/b.mp4-1.jpg`,
    status: 0,
  })
  expect(recordOf(changed, { ...stored, status: 2 })).not.toHaveProperty('status')
})

test('the form names its first fault, and takes the subject as its tag', () => {
  const gaps = [{ video: '', description: '' }, { description: '' }, { subjectid: '' }, { label: '' }, {}]
  expect(gaps.map((gap) => faultOf({ ...form, ...gap }))).toEqual([
    '未上传视频',
    '未描述视频',
    '未选择学科',
    '未定义视频标签',
    '',
  ])
  const subjects = subjectChoices([{ subject_id: '3', subject_name: '道德与法治', shortname: '道法' }])
  expect(labelOf({ ...form, label: '' }, subjects)).toBe('道法')
  const dictionary = [
    { value: '10', text: '地理' },
    { value: 2, text: '数学' },
    { value: '2', text: '高中数学' },
  ]
  expect(getSubjectArr(dictionary)).toEqual([
    { value: 2, text: '数学' },
    { value: 10, text: '地理' },
  ])
})
