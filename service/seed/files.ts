import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Clock } from '../core/clock.ts'
import { docxOf, pdfOf, wavOf } from '../core/documents.ts'
import { Files } from '../core/files.ts'

// Don't use the global `URL` here: in a test's browser environment, it can't be converted to a path.
const FILMS = join(fileURLToPath(import.meta.url), '../films')

/** A file of each kind, for attachments. More pictures are in `scenes.ts`, more videos in `films/`. */
export const SAMPLES = {
  picture: '/uploads/image/scene/science.jpg',
  film: '/uploads/video/sun.mp4',
  /** four seconds */
  sound: '/uploads/audio/bell.wav',
  /** two pages */
  pdf: '/uploads/file/worksheet.pdf',
  office: '/uploads/file/plan.docx',
}

const BELL = [7, 3, 5, -2, -2, 5, 7, 3]

const WORKSHEET = [
  [
    'Unit 3  My School Day',
    '1. I get up at ______ every morning.',
    '2. We have ______ lessons before lunch.',
  ],
  ['Writing', 'Tell a new friend about your favourite lesson.', 'Write five sentences.'],
]

const PLAN = ['期末复习计划', '第一周：梳理各单元知识点，整理错题。', '第二周：专题练习，模拟测试与讲评。']

export function seedFiles(clock: Clock): Files {
  const files = new Files(clock)
  files.addFolder('/uploads/video', FILMS)
  files.put(SAMPLES.sound, () => wavOf(BELL))
  files.put(SAMPLES.pdf, () => pdfOf(WORKSHEET))
  files.put(SAMPLES.office, () => docxOf(PLAN))
  return files
}
