import { $uStore } from '@/store'

const subject = (value: number, text: string, stage: number) => ({ value, text, stage, version_id: 1 })

/** Signs in member 41, who teaches subject 1 in grade 8, and sets up small dictionaries. */
export function signInTeacher() {
  $uStore('vuex_classes', {})
  $uStore('vuex_user.role', 'teach')
  $uStore('vuex_user.userInfo', {
    mem_id: 41,
    uniquecode: 'usr41',
    school_id: 101,
    grade_ids: '8',
    subject_ids: '1',
  })
  $uStore('vuex_user.grade', [
    { value: 4, text: '三年级', stage: 1 },
    { value: 8, text: '七年级', stage: 2 },
    { value: 9, text: '八年级', stage: 2 },
  ])
  $uStore('vuex_user.subject', [
    subject(14, '科学', 1),
    subject(3, '英语', 1),
    subject(4, '道德与法治', 2),
    subject(1, '语文', 2),
    subject(3, '英语', 2),
    subject(12, '物理', 2),
    subject(15, '政治', 3),
  ])
  $uStore('vuex_user.version', [
    { version_id: 1, version_name: '统编版', grade_ids: '8,9', subject_ids: '1,4' },
    { version_id: 2, version_name: '青禾版', grade_ids: '8,9', subject_ids: '1,3' },
  ])
}
