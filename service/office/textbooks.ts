interface Textbook {
  grade_id: number
  subject_id: number
  semester: number
}

/** The units and lessons of each textbook, by "grade-subject-volume". */
const CONTENTS: Record<string, Record<string, string[]>> = {
  '8-1-0': {
    第一单元: ['春', '济南的冬天', '古代诗歌四首'],
    第二单元: ['秋天的怀念', '散步'],
    第三单元: ['从百草园到三味书屋', '《论语》十二章'],
  },
  '8-1-1': { 第一单元: ['邓稼先', '孙权劝学'], 第二单元: ['黄河颂', '木兰诗'] },
  '9-2-0': { 三角形: ['三角形的边', '三角形的内角'], 轴对称: ['轴对称图形', '等腰三角形'] },
}

const LESSONS = ['第1课', '第2课', '单元复习']
const USUAL_CONTENTS = { 第一单元: LESSONS, 第二单元: LESSONS, 第三单元: LESSONS }

/**
 * The lessons of a textbook. The digits of their ids are grade, subject, volume, unit and lesson, so they are unique.
 */
export function chaptersOf({ grade_id, subject_id, semester }: Textbook) {
  const book = (grade_id * 100 + subject_id) * 10 + semester
  const contents = CONTENTS[`${grade_id}-${subject_id}-${semester}`] ?? USUAL_CONTENTS
  return Object.entries(contents).flatMap(([module_name, lessons], unit) => {
    const module_id = (book * 10 + unit + 1) * 10
    return lessons.map((title_name, lesson) => ({
      title_id: module_id + lesson + 1,
      title_name,
      module_id,
      module_name,
    }))
  })
}
