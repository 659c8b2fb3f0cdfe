import { editorJourneys, formJourneys, TYPED } from '../forms.ts'

const CLIP = 'service/seed/films/sun.mp4'

formJourneys([
  {
    name: 'a short lesson',
    account: 'teacher',
    other: 'colleague',
    address: '/pages_index/lesson/publish?subjectid=1',
    async fill(phone) {
      await phone.tap('选择视频')
      await phone.pickFile('相册中选择', CLIP)
      await phone.type('添加作品描述...', TYPED)
    },
    send: (phone) => phone.tap('发布视频'),
    files: { path: '/Course.Lesson/add', records: (school) => school.lessons.lessons },
  },
])

editorJourneys([
  {
    name: 'a short lesson',
    account: 'teacher',
    address: '/pages_index/lesson/publish?id=1',
    reads: '/Course.Lesson/view',
    button: '发布视频',
  },
])
