import { pdfOf, refuse, text } from '../core/index.ts'
import type { Family } from '../core/index.ts'

const OFFICE_FILE = /\.(docx|xlsx?|pptx?)$/i
const ZIPPED_FORMAT = /x$/i

/** The pages returned for any document, as the demo can't convert them. */
const PREVIEW = [
  ['Lesson plan', '1. Warm-up (5 min)', '2. Reading together (20 min)', '3. Group work (15 min)'],
  ['Homework', 'Read the text aloud twice.', 'Write down three sentences that you like.'],
]

export const baseConvert: Family = {
  'GET /base/convert': {
    anyone: ({ params, school, origin }) => {
      const url = text(params.url)
      // Only accept uploaded files, so that the service can't be made to load other addresses.
      const address = url.startsWith(`${origin}/`) ? url.slice(origin.length) : url
      const source = school.files.read(address) ?? refuse('源文件不存在')
      if (!OFFICE_FILE.test(address)) refuse('不支持转换该格式')
      if (ZIPPED_FORMAT.test(address) && source.toString('latin1', 0, 2) !== 'PK') refuse('转换失败')
      return school.files.put(`${address}.pdf`, () => pdfOf(PREVIEW))
    },
  },
}
